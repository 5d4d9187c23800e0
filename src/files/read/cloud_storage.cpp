/*
 * Looks at one folder and fills a CloudStorageCheck. The text of the path tells the cloud service,
 * the resolved path or the network tells an external drive, and a walk over what lies directly in
 * the folder counts the files that are here. Whether work can go on and the message follow from
 * these, so they are set last. The record at the end gives the fields their JSON names.
 */
#include "files/read/cloud_storage.h"

#include <fmt/format.h>

#include <algorithm>
#include <string_view>

#include "base/error.h"
#include "base/paths.h"
#include "files/read/walk.h"
#include "json/words.h"
#include "os/file_facts.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

// As the services call their folders.
std::optional<std::string> cloud_sync_folder_kind(std::string_view path) {
  // The order of this table decides, not that of the path: "/home/ann/Dropbox/OneDrive" gives
  // "OneDrive". A mark counts anywhere, also within a name such as "OneDrive - Work", and its case
  // matters. Each service on the right has to be one of kClouds, which the record uses for
  // `provider`.
  constexpr std::pair<std::string_view, const char*> kMarks[] = {
      {"/Library/Mobile Documents/", "iCloud"},
      {"iCloud", "iCloud"},
      {"OneDrive", "OneDrive"},
      {"Dropbox", "Dropbox"},
      {"Google Drive", "Google Drive"},
      {"GoogleDrive", "Google Drive"},
      {"My Drive", "Google Drive"},
  };
  for (const auto& [mark, service] : kMarks) {
    if (path.find(mark) != std::string_view::npos) return service;
  }
  return std::nullopt;
}

// canonical follows links, so a folder at home that links to "/mnt/disk" counts as external. With
// the error code it reports a failure instead of throwing.
bool is_external_drive_path(const fs::path& path) {
  std::error_code unknown;
  const fs::path real = fs::canonical(path, unknown);
  constexpr std::string_view kMountPlaces[] = {"/media", "/run/media", "/mnt"};
  return std::ranges::any_of(kMountPlaces, [&](auto place) { return is_within(real.native(), place); }) ||
         lies_on_network(path);
}

// Some services leave a small file, ".report.pdf.icloud", in place of one that lies with them alone.
bool is_cloud_only(const WalkEntry& file) {
  return (file.name().starts_with('.') && file.name().ends_with(".icloud")) ||
         is_cloud_placeholder(file.path);
}

// Reads the provider without a test, so is_cloud_storage may be true only when there is one. The
// cloud goes before the drive: a folder that is both gets the cloud's sentence, such as "Path is
// in Dropbox cloud storage. 3 of 12 files available locally."
std::optional<std::string> message_of(const CloudStorageCheck& check) {
  if (check.is_cloud_storage) {
    return fmt::format("Path is in {} cloud storage. {} of {} files available locally.", *check.provider,
                       check.available_locally, check.total_files);
  }
  return check.is_external_drive ? std::optional("Path is on an external drive.") : std::nullopt;
}

}  // namespace

CloudStorageCheck check_cloud_storage(const fs::path& folder) {
  if (!file_facts_behind_links(folder)) {
    throw Error(kPathGone, {{"folder", folder.native()}});
  }
  CloudStorageCheck check;
  check.provider = cloud_sync_folder_kind(folder.native());
  check.is_cloud_storage = check.provider.has_value();
  check.is_external_drive = is_external_drive_path(folder);
  walk(folder, {.max_depth = 1}, [&](const WalkEntry& entry) {
    if (entry.kind != FileKind::kFile) return WalkStep::kOn;
    // Each file counted here goes to one of the two below, so the total equals available_locally
    // plus the length of cloud_only_files.
    ++check.total_files;
    if (is_cloud_only(entry)) {
      check.cloud_only_files.emplace_back(entry.name());
    } else {
      ++check.available_locally;
    }
    return WalkStep::kOn;
  });
  // In a cloud folder at least one file has to lie here; elsewhere it can go on even with none.
  check.can_proceed = check.available_locally > 0 || !check.is_cloud_storage;
  check.message = message_of(check);
  return check;
}

constexpr auto kClouds = json::words("iCloud", "OneDrive", "Dropbox", "Google Drive");
const json::Record CloudStorageCheck::record{
    "CloudStorageCheck",
    json::field("isCloudStorage", &CloudStorageCheck::is_cloud_storage),
    json::field("isExternalDrive", &CloudStorageCheck::is_external_drive),
    json::word_field<kClouds>("provider", &CloudStorageCheck::provider),
    json::field("totalFiles", &CloudStorageCheck::total_files),
    json::field("availableLocally", &CloudStorageCheck::available_locally),
    json::field("cloudOnlyFiles", &CloudStorageCheck::cloud_only_files),
    json::field("canProceed", &CloudStorageCheck::can_proceed),
    json::field("message", &CloudStorageCheck::message),
};

}  // namespace quorva
