// The text of a file in which conditions search: its first 15,000 characters, without personal numbers.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "base/task.h"
#include "db/engine/database.h"
#include "documents/ocr/ocr_service.h"

namespace quorva::rules {

// What stands on the pictures of a file. Without `ocr`, or where text recognition is off, only what was
// recognised before.
std::optional<std::string> text_of_scan(Database& db, OcrService* ocr, const std::string& file,
                                        const Run& run);

// Nothing for a file without text. Throws Error for a text that is too large or can't be read, and Stopped.
using ReadScan = std::function<std::optional<std::string>(const std::string& file)>;
std::optional<std::string> load_rule_file_content(const std::string& file, uint64_t size,
                                                  const ReadScan& read_scan, const Run& run);

}  // namespace quorva::rules
