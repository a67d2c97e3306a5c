#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

// Shared by the libraries and the program that ends what a killed host leaves behind.
namespace Lumra {

/// What the system tells of a process in a file of that name. Empty once it has ended.
std::string ReadFacts(int id, const char* name);

/// The programs by their numbers, each with a mark that stands in the environment of all that it
/// has started.
using TMarkedPrograms = std::map<int, std::string>;
/// Ends them with all that they have started, to any depth: asks them to, and kills those that are
/// still there some seconds later. Meanwhile it calls the function again and again, which waits for
/// some milliseconds. Gives what the system refused to end.
std::vector<int> EndFamily(const TMarkedPrograms& programs, const std::function<void()>& wait);

}  // namespace Lumra
