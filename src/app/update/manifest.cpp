/*
 * Asks the product's site for a newer release and returns its manifest only after checking it. The
 * answer wraps the manifest as text together with a signature, so the signature is checked over
 * exactly the text that is parsed afterwards. The size and hash that the installer compares with
 * its download come from that signed text.
 */
#include "app/update/manifest.h"

#include <fmt/format.h>

#include "app/update/minisign.h"
#include "app/update/phrases.h"
#include "base/version.h"
#include "net/endpoints.h"
#include "net/http.h"
#include "os/system_facts.h"

namespace quorva::update {
namespace {

constexpr int kNothingNewer = 204;
constexpr int kNoReleasesStatus = 404;
constexpr size_t kLongestAnswer = 1 << 20;
constexpr std::chrono::seconds kTimeLimit{30};

struct SignedManifest {
  std::string manifest;
  std::string signature;
  static const json::Record record;
};
const json::Record SignedManifest::record{
    "SignedManifest",
    json::field("manifest", &SignedManifest::manifest),
    json::field("signature", &SignedManifest::signature),
};

std::optional<SignedManifest> ask_site(const std::string& arch, const Run& run) {
  HttpResponse response =
      send({.url = fmt::format("{}/api/v2/updater/linux/{}/{}", product_address(), arch, QUORVA_VERSION),
            .limits = {.total = kTimeLimit}},
           run);
  // Both statuses come before the general check: 204 brings no manifest to parse, and 404 has a
  // sentence of its own.
  if (response.status() == kNothingNewer) return std::nullopt;
  if (response.status() == kNoReleasesStatus) throw Error(kNoReleases);
  if (!response.ok()) throw Error(kNoAnswer, {{"status", response.status_text()}});
  std::string answer;
  for (std::string piece; !(piece = response.next_piece()).empty();) {
    // Measured after each piece is added, so the text can pass the limit of 1048576 bytes by one
    // piece at most.
    if ((answer += piece).size() > kLongestAnswer)
      throw Error(kUnusable, {{"details", "The answer about releases is too long."}});
  }
  return json::from_json<SignedManifest>(std::string_view(answer));
}

}  // namespace

const json::Record Manifest::record{
    "Manifest",
    json::field("version", &Manifest::version),
    json::field("target", &Manifest::target),
    json::field("arch", &Manifest::arch),
    json::field("date", &Manifest::date),
    json::field("notes", &Manifest::notes),
    json::field("file", &Manifest::file),
    json::field("size", &Manifest::size),
    json::field("sha256", &Manifest::sha256),
};

std::optional<Manifest> ask_for_newer(const Release& release, const Run& run) {
  const std::string arch = system_facts().arch;
  const std::optional<SignedManifest> answer = ask_site(arch, run);
  if (!answer) return std::nullopt;
  // Comes before parsing, so no field of an unsigned manifest is used.
  if (!is_signed_with(release.key, answer->manifest, answer->signature)) {
    throw Error(kUnusable, {{"details", "The update is not signed with the key of this copy."}});
  }
  Manifest manifest = json::from_json<Manifest>(std::string_view(answer->manifest));
  // A manifest for another system can carry a good signature too, so the signature alone does not
  // settle this.
  if (manifest.target != "linux" || manifest.arch != arch)
    throw Error(kUnusable, {{"details", "The update is for another system."}});
  // An old manifest keeps its good signature for ever.
  if (parse_version(manifest.version) <= parse_version(QUORVA_VERSION)) return std::nullopt;
  return manifest;
}

}  // namespace quorva::update
