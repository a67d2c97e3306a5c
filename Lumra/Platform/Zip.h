#pragma once

#include <string>

namespace Lumra {

// Zip archives with one file in them, held in memory. What is no archive, is damaged or was written
// with another password is an Exception.

/// The file of that name, or else the first one if it has anything in it.
std::string ReadFromZip(const std::string& archive, const std::string& name,
                        const std::string& password);
/// With an empty password everybody can read it.
std::string WriteToZip(const std::string& bytes, const std::string& name,
                       const std::string& password);

}  // namespace Lumra
