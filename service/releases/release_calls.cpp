/*
 * Offers a running program its update, shows the download page and hands out the packages, all
 * from the manifests in one folder. Each request reads that folder anew, so a release counts as
 * soon as its three files are complete, without a restart. Reading drops what is incomplete or
 * unreadable and sorts the rest with the newest first; the update offer and the install command
 * rely on that order when they take the first that fits. The manifest and its signature are passed
 * on unchanged, for the program to check.
 */
#include <algorithm>

#include "base/log.h"
#include "base/query.h"
#include "base/text.h"
#include "base/version.h"
#include "net/refusals.h"
#include "os/file_store.h"
#include "service/http/page.h"
#include "service/releases/calls.h"

namespace quorva::service {
namespace fs = std::filesystem;
namespace {

// This is what the service itself reads of a manifest. The updater gets the original text from
// Release instead.
struct ListedManifest {
  std::string version;
  std::string target;
  std::string arch;
  std::optional<std::string> notes;
  std::vector<std::string> needs;  // Debian packages.
  std::string file;
  uint64_t size = 0;
  static const json::Record record;
};
// A manifest without `needs` reads as one that needs no packages.
const json::Record ListedManifest::record{
    "ListedManifest",
    json::field("version", &ListedManifest::version),
    json::field("target", &ListedManifest::target),
    json::field("arch", &ListedManifest::arch),
    json::field("notes", &ListedManifest::notes),
    json::field("needs", &ListedManifest::needs).defaulted(),
    json::field("file", &ListedManifest::file),
    json::field("size", &ListedManifest::size),
};

// The parsed manifest serves for choosing and showing, the text for sending. Writing the parsed
// one out again could change a byte, and the signature would no longer fit.
struct Release {
  ListedManifest manifest;
  std::string manifest_text;  // To the byte, as it was signed.
  std::string signature;
};

// Nothing while one of its three files is missing, as when they are just being copied.
std::optional<Release> read_release(const fs::path& manifest_file) {
  // A manifest that cannot be read costs only its own release: it is logged, and the others stay
  // on offer.
  try {
    const std::optional<std::string> text = read_file(manifest_file);
    // The signature lies beside its manifest with a longer name: `a.json` has `a.json.minisig`.
    const std::optional<std::string> signature = read_file(manifest_file.native() + ".minisig");
    if (!text || !signature) return std::nullopt;
    const auto manifest = json::from_json<ListedManifest>(std::string_view(*text));
    std::error_code missing;
    // The name is joined to the folder here and in hand_out, so it may hold no slash. With an
    // error code, file_size does not throw for a missing file but returns the largest number,
    // which differs from the size in the manifest; a file that is half copied differs as well.
    if (manifest.file.find('/') != std::string::npos ||
        fs::file_size(manifest_file.parent_path() / manifest.file, missing) != manifest.size) {
      return std::nullopt;
    }
    return Release{manifest, *text, *signature};
  } catch (const Error& error) {
    log_warn("A release is passed over: {}", error.what());
    return std::nullopt;
  }
}

std::vector<Release> releases_in(const fs::path& folder) {  // The newest first.
  std::vector<Release> releases;
  std::error_code none;
  // With the error code, a folder that does not exist gives an empty list, not an exception.
  for (const fs::directory_entry& entry : fs::directory_iterator(folder, none)) {
    // The extension of `a.json.minisig` is `.minisig`, so signatures are not taken for manifests.
    if (entry.path().extension() != ".json") continue;
    if (auto release = read_release(entry.path())) releases.push_back(std::move(*release));
  }
  // Versions are compared parsed, because as text "1.10.0" would stand below "1.9.0".
  std::ranges::sort(releases, std::greater(),
                    [](const Release& release) { return parse_version(release.manifest.version); });
  return releases;
}

Reply offer_newer(const fs::path& folder, const Request& request) {
  const std::vector<Release> releases = releases_in(folder);
  // The list begins with the newest, so the first match is the newest for this system.
  const auto newest = std::ranges::find_if(releases, [&](const Release& release) {
    return release.manifest.target == request.parts[0] && release.manifest.arch == request.parts[1];
  });
  if (newest == releases.end()) throw Refusal(404, "There is no release for this system.");
  // A caller that has 1.4.0 gets 204 when 1.4.0 or an older one is the newest here, so nobody is
  // led back to an earlier version.
  if (parse_version(newest->manifest.version) <= parse_version(request.parts[2])) return {.status = 204};
  // The manifest travels as a string inside the JSON, not as an object, which keeps its bytes as
  // they were signed.
  return json_reply(json::Value(
      json::Value::Object{{"manifest", newest->manifest_text}, {"signature", newest->signature}}));
}

Reply list(const fs::path& folder, const Language& language) {
  std::vector<Fields> rows;
  for (const Release& release : releases_in(folder)) {
    const ListedManifest& manifest = release.manifest;
    rows.push_back({{"version", manifest.version},
                    {"arch", manifest.arch},
                    {"notes", manifest.notes.value_or("")},
                    {"file", encode_query_value(manifest.file)},
                    {"size", human_size(manifest.size)}});
  }
  // install_command adds `releases` by itself, so it wants the parent of this folder.
  return page_reply(
      language, "download",
      {{"any", flag(!rows.empty())}, {"install", install_command(folder.parent_path()).value_or("")}}, 200,
      {{"releases", rows}});
}

// Only a file that a manifest names: what the caller says is never part of a path.
Reply hand_out(const fs::path& folder, const Request& request) {
  for (const Release& release : releases_in(folder)) {
    const std::string& file = release.manifest.file;
    if (file == request.parts[0]) return {.type = "application/zip", .file = folder / file};
  }
  throw Refusal(404, refusals::kNoRelease);
}

}  // namespace

// Only names of packages enter the command: nobody checks the signature here.
std::optional<std::string> install_command(const fs::path& service_folder) {
  constexpr std::string_view kPlain = "abcdefghijklmnopqrstuvwxyz0123456789+-.";
  const std::vector<Release> releases = releases_in(service_folder / "releases");
  if (releases.empty()) return std::nullopt;
  std::string command;
  for (const std::string& package : releases.front().manifest.needs) {
    // An empty name and one like `-y` consist of plain characters only, so they need checks of
    // their own; apt would read the second as an option. From `libfoo1`, `-y` and `a;b` comes
    // "sudo apt install libfoo1".
    const bool is_plain = package.find_first_not_of(kPlain) == std::string::npos;
    if (is_plain && !package.empty() && package[0] != '-') command += " " + package;
  }
  // Each name brought its own space in front, so none is added here.
  return command.empty() ? command : "sudo apt install" + command;
}

// Each lambda keeps a copy of the folder, since this variable is gone when the first request
// comes.
void add_release_calls(Server& server, const fs::path& service_folder) {
  const fs::path folder = service_folder / "releases";
  server.get("/api/v2/updater/<target>/<arch>/<version>",
             [folder](const Request& request) { return offer_newer(folder, request); });
  server.get("/download", [folder](const Request& request) { return list(folder, request.language()); });
  server.get("/download/<file>", [folder](const Request& request) { return hand_out(folder, request); });
}

}  // namespace quorva::service
