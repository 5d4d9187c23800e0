/*
 * Finds Tesseract and its language data on disk and joins that with the stored setting into one
 * answer. The disk is looked at again on each call, so an installation that comes or goes while
 * the program runs is noticed. Only a folder set by hand is kept, under a mutex.
 */
#include "documents/ocr/installation.h"

#include <mutex>

#include "db/settings.h"
#include "os/folders.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

std::mutex assets_mutex;
std::optional<fs::path> assets_folder;

}  // namespace

fs::path ocr_assets_dir() {
  const std::lock_guard lock(assets_mutex);
  if (assets_folder) return *assets_folder;
  const fs::path program = program_file();
  return program.empty() ? "." : program.parent_path();
}

void set_ocr_assets_dir(fs::path folder) {
  const std::lock_guard lock(assets_mutex);
  if (!assets_folder) assets_folder = std::move(folder);
}

std::optional<fs::path> tessdata_dir(const fs::path& assets) {
  std::error_code unknown;
  return fs::is_directory(assets / "tessdata", unknown) ? std::optional(assets / "tessdata") : std::nullopt;
}

bool tesseract_available(const fs::path& assets) {
  std::error_code error;
  if (!fs::is_regular_file(assets / "tesseract", error)) return false;
  const auto data = tessdata_dir(assets);
  if (!data) return true;  // Tesseract then looks in its own place.
  // An error ends the loop like the end of the folder does, so a `tessdata` that cannot be listed
  // counts as one without languages.
  for (fs::directory_iterator entry(*data, error), end; !error && entry != end; entry.increment(error)) {
    if (entry->path().extension() == ".traineddata") return true;
  }
  return false;
}

bool ocr_enabled(const Connection& db) {
  const auto setting = read_setting_if_readable(db, "ocr_enabled");
  // An empty optional differs from both texts, so without a setting recognition counts as switched
  // on.
  return setting != "0" && setting != "false" && tesseract_available();
}

OcrStatus ocr_status(const Connection& db) {
  return {ocr_enabled(db), tesseract_available()};
}

const json::Record OcrStatus::record{
    "OcrStatus",
    json::field("enabled", &OcrStatus::enabled),
    json::field("backendAvailable", &OcrStatus::backend_available),
};

}  // namespace quorva
