#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <stdexcept>

namespace Lumra {

/// While it lives, the environment asks for a German locale with this character set. What a process
/// has found out about the former one stays.
class TGermanLocale {
 public:
  explicit TGermanLocale(const std::string& characterSet) {
    const std::string name = "de_DE." + characterSet;
    const std::string make = "localedef -i de_DE -f " + characterSet + " " + FFolder + "/" + name;
    std::filesystem::create_directory(FFolder);
    if (system(make.c_str()) != 0) throw std::runtime_error("No locale " + name);
    setenv("LOCPATH", FFolder.c_str(), 1);
    setenv("LC_ALL", name.c_str(), 1);
  }
  TGermanLocale(const TGermanLocale&) = delete;
  ~TGermanLocale() {
    unsetenv("LOCPATH");
    unsetenv("LC_ALL");
    std::filesystem::remove_all(FFolder);
  }

 private:
  const std::string FFolder = testing::TempDir() + "locale" + std::to_string(getpid());
};

}  // namespace Lumra
