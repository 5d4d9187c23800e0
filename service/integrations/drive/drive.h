// One person's Google Drive (API v3), as far as sorting needs it. Nothing here can delete.
//
// A request that Google turns away for now, or does not answer, is sent again after growing pauses
// (exponential backoff); then NoAnswer is thrown. An ended grant throws NeedsReauth.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "service/integrations/grants/desk.h"
#include "service/integrations/grants/outside.h"

namespace quorva::service::integrations {

struct DriveFile {
  std::string id;
  std::string name;  // It may repeat in a folder, and hold "/".
  std::string mime_type;
  std::vector<std::string> parents;  // One; none for "My Drive" itself.
  std::string created;
  std::string modified;
  bool is_trashed = false;
  std::optional<std::string> shared_drive;

  bool is_folder() const;
  bool lies_in(const std::string& folder) const { return !is_trashed && parents == std::vector{folder}; }
  static const json::Record record;
};

// Google will not do this with this file. Others may fare better.
class DriveRefuses : public Refusal {
 public:
  explicit DriveRefuses(const Answer& answer);
};

class Drive {
 public:
  Drive(Desk& desk, Grant grant, Run run) : desk_(desk), grant_(std::move(grant)), run_(std::move(run)) {}

  std::optional<DriveFile> find(const std::string& id);  // "root" is "My Drive".
  DriveFile folder(const std::string& id);  // Throws Refusal unless it is a folder of "My Drive".

  // Without what is in the trash. The listing ends once it has more than `enough`.
  std::vector<DriveFile> children(const std::string& folder, size_t enough);
  std::vector<DriveFile> subfolders(const std::string& folder);

  // With an id that was made beforehand, making a folder twice is harmless. False when that id is there.
  std::string new_id();
  bool make_folder(const std::string& id, const std::string& name, const std::string& parent);

  void move(const DriveFile& file, const std::string& parent, const std::string& name);

 private:
  std::vector<DriveFile> list(const std::string& condition, size_t enough);
  Answer ask(const char* method, const std::string& path, const std::vector<QueryPair>& query,
             const json::Value& body = nullptr);

  Desk& desk_;
  Grant grant_;
  const Run run_;
};

}  // namespace quorva::service::integrations
