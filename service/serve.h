// The service for several people, which whoever runs it starts by hand. docs/shared-service.md tells how.
#pragma once

#include <filesystem>
#include <span>
#include <string>

namespace quorva::service {

// These throw Error with a sentence for whoever runs it.

// Answers until SIGTERM. `options` is what follows the folder on the command line.
void serve_shared(const std::filesystem::path& folder, std::span<const std::string> options);

// With it this one account gets a new password, once. The service may run meanwhile.
std::string make_reset_link(const std::filesystem::path& folder, const std::string& email);

}  // namespace quorva::service
