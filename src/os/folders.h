// Where things lie on this computer. These throw Error when the system does not tell.
#pragma once

#include <filesystem>

namespace quorva {

std::filesystem::path home_folder();
std::filesystem::path config_folder();   // Of all programs: ~/.config.
std::filesystem::path private_folder();  // ~/.quorva: identity, sign-in, the record of a crash.
std::filesystem::path data_folder();     // The database and all that belongs to it.
std::filesystem::path log_folder();
std::filesystem::path database_file();

// The running program itself; empty when the system does not tell.
std::filesystem::path program_file();

}  // namespace quorva
