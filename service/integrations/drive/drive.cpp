/*
 * Finds, lists, creates, moves and renames files in one person's Google Drive. Every request
 * passes through Drive::ask, which adds the grant and repeats what failed for the moment. The
 * public methods build the query and turn an unsuccessful answer into DriveRefuses, apart from the
 * two statuses that are results to them: 404 in find and 409 in make_folder. An id is checked
 * before it becomes part of a path or a search condition.
 */
#include "service/integrations/drive/drive.h"

#include <limits>
#include <set>

#include "base/patterns.h"
#include "net/endpoints.h"
#include "service/integrations/grants/oauth.h"

namespace quorva::service::integrations {

const json::Record DriveFile::record{
    "DriveFile",
    json::field("id", &DriveFile::id),
    json::field("name", &DriveFile::name),
    json::field("mimeType", &DriveFile::mime_type),
    json::field("parents", &DriveFile::parents).defaulted(),
    json::field("createdTime", &DriveFile::created).defaulted(),
    json::field("modifiedTime", &DriveFile::modified).defaulted(),
    json::field("trashed", &DriveFile::is_trashed).defaulted(),
    json::field("driveId", &DriveFile::shared_drive),
};

namespace {

using Object = json::Value::Object;

// Google sends only the fields asked for, so this list must name each one that DriveFile::record
// reads. Otherwise a field left out would look as if the file had no such value.
constexpr const char* kFields = "id,name,mimeType,parents,createdTime,modifiedTime,trashed,driveId";
constexpr const char* kFolderType = "application/vnd.google-apps.folder";
constexpr int kMostRetries = 5;
constexpr std::chrono::milliseconds kFirstPause{250};

constinit const FixedPattern kId("^[A-Za-z0-9_-]+$");

struct Page {
  std::vector<DriveFile> files;
  std::string next;
  static const json::Record record;
};
const json::Record Page::record{"Page", json::field("files", &Page::files).defaulted(),
                                json::field("nextPageToken", &Page::next).defaulted()};

// Ids go into paths and into the query language.
std::string checked(std::string id) {
  // A quote would end the quoted id in a search condition early, and a slash would lead to another
  // path. An empty id is refused too, while "root" passes.
  if (!kId->matches(id)) throw Refusal(400, "This is no id of Google Drive.");
  return id;
}

bool is_worth_another_try(const Answer& answer) {
  const std::string reason = answer.text_at("/error/errors/0/reason");
  // Google reports some rate limits as 403, the status it also uses for missing permission. Only
  // the reason tells them apart, and only the former passes with time.
  return answer.status() == 429 || answer.status() >= 500 ||
         (answer.status() == 403 && (reason == "userRateLimitExceeded" || reason == "rateLimitExceeded"));
}

Answer success(Answer answer) {
  if (!answer.head.ok()) throw DriveRefuses(answer);
  return answer;
}

std::string inside(const std::string& folder) {
  return fmt::format("'{}' in parents and trashed=false", checked(folder));
}

}  // namespace

bool DriveFile::is_folder() const {
  return mime_type == kFolderType;
}

DriveRefuses::DriveRefuses(const Answer& answer) : Refusal(refusal_of(answer)) {}

std::optional<DriveFile> Drive::find(const std::string& id) {
  Answer answer = ask("GET", "files/" + checked(id), {{"fields", kFields}});
  // Must come before success, which would throw for a 404 too.
  if (answer.status() == 404) return std::nullopt;
  return success(std::move(answer)).read<DriveFile>();
}

DriveFile Drive::folder(const std::string& id) {
  std::optional<DriveFile> found = find(id);
  // Absent, not a folder, in the trash or on a shared drive: the caller gets the same 404 for all
  // four.
  if (!found || !found->is_folder() || found->is_trashed || found->shared_drive) {
    throw Refusal(404, refusals::kNoDriveFolder);
  }
  return std::move(*found);
}

std::vector<DriveFile> Drive::children(const std::string& folder, size_t enough) {
  return list(inside(folder), enough);
}

std::vector<DriveFile> Drive::subfolders(const std::string& folder) {
  // The largest size_t means no limit, so list reads on to the last page.
  return list(fmt::format("{} and mimeType='{}'", inside(folder), kFolderType),
              std::numeric_limits<size_t>::max());
}

// A page may be short or empty and still not be the last one.
std::vector<DriveFile> Drive::list(const std::string& condition, size_t enough) {
  std::vector<DriveFile> files;
  std::set<std::string> seen;  // What changes meanwhile can come twice.
  std::string next;
  do {
    std::vector<QueryPair> query{{"q", condition},
                                 {"fields", fmt::format("nextPageToken,files({})", kFields)},
                                 {"orderBy", "name"},
                                 {"pageSize", "1000"}};
    if (!next.empty()) query.emplace_back("pageToken", next);
    Page page = success(ask("GET", "files", query)).read<Page>();
    for (DriveFile& file : page.files) {
      if (seen.insert(file.id).second) files.push_back(std::move(file));
    }
    next = std::move(page.next);
  } while (!next.empty() && files.size() <= enough);
  return files;
}

std::string Drive::new_id() {
  return checked(success(ask("GET", "files/generateIds", {{"count", "1"}})).text_at("/ids/0"));
}

bool Drive::make_folder(const std::string& id, const std::string& name, const std::string& parent) {
  Answer answer = ask(
      "POST", "files", {},
      Object{{"id", id}, {"name", name}, {"mimeType", kFolderType}, {"parents", json::Value::Array{parent}}});
  // This can happen within a single call: if the answer to the first try is lost, the next try
  // meets the folder that the first one made. False therefore doesn't mean that somebody else made
  // it.
  if (answer.status() == 409) return false;
  success(std::move(answer));
  return true;
}

void Drive::move(const DriveFile& file, const std::string& parent, const std::string& name) {
  std::vector<QueryPair> query;
  // A file already in place keeps its parents and is at most renamed. For one without parents,
  // such as "My Drive" itself, at() throws std::out_of_range.
  if (!file.lies_in(parent)) query = {{"addParents", parent}, {"removeParents", file.parents.at(0)}};
  // With an unchanged name the body is an empty object, not null, so it is still sent as JSON.
  success(ask("PATCH", "files/" + checked(file.id), query,
              name == file.name ? Object() : Object{{"name", name}}));
}

Answer Drive::ask(const char* method, const std::string& path, const std::vector<QueryPair>& query,
                  const json::Value& body) {
  const std::string url =
      fmt::format("{}/drive/v3/{}?{}", address_of(Endpoint::kGoogleApis), path, write_query(query));
  HttpRequest request = body.is_null() ? HttpRequest{.url = url} : json_post(url, json::to_json_string(body));
  // Set last, since json_post prepares the request for POST and move needs PATCH.
  request.method = method;
  for (int retries = 0;; ++retries) {
    try {
      Answer answer = ask_with_grant(desk_, grant_, request, run_);
      // Thrown so that a passing refusal takes the same way through the catch below as no answer
      // at all.
      if (is_worth_another_try(answer)) throw NoAnswer(kDrive, Sentence(answer.head.status_text()));
      if (answer.status() == 401) desk_.grants.end(grant_);  // Even with a new token.
      return answer;
    } catch (const NoAnswer&) {
      if (retries == kMostRetries) throw;
    }
    // A stopped run ends the pause, and with it the retries.
    if (!run_.wait_for(kFirstPause * (1 << retries))) throw Stopped();
  }
}

}  // namespace quorva::service::integrations
