#pragma once

#include <stdexcept>

#include "Tests/OwnFolders.h"

namespace Lumra {

/// While it lives, the environment asks for a German locale with this character set. What a process
/// has found out about the former one stays.
class TGermanLocale {
 public:
  explicit TGermanLocale(const std::string& characterSet) {
    const std::string name = "de_DE." + characterSet, folder = ToUtf8(FFolder.GetPath({}));
    const std::string make = "localedef -i de_DE -f " + characterSet + " " + folder + name;
    if (system(make.c_str()) != 0) throw std::runtime_error("No locale " + name);
    setenv("LOCPATH", folder.c_str(), 1);
    setenv("LC_ALL", name.c_str(), 1);
  }
  TGermanLocale(const TGermanLocale&) = delete;
  ~TGermanLocale() {
    unsetenv("LOCPATH");
    unsetenv("LC_ALL");
  }

 private:
  const TOwnFolder FFolder;
};

}  // namespace Lumra
