// Keeps keys and tokens unreadable in files and tables: they are encrypted with a key of this computer, which
// lies in a file of its own in the data folder.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace quorva {

// The form in which it is stored. An empty text stays empty. Throws Error when there can be no key.
std::string protect(std::string_view secret);

// Takes it back. A text that was never protected comes back as it is. Nothing when it can't be read any more,
// because the key is gone or a byte has changed: the user then has to enter it again.
std::optional<std::string> unprotect(std::string_view stored);

// The same with the key in another file, for the service, which has a folder of its own.
std::string protect(std::string_view secret, const std::filesystem::path& key_file);
std::optional<std::string> unprotect(std::string_view stored, const std::filesystem::path& key_file);

}  // namespace quorva
