/*
 * Brings a file into Clio as a document, in three steps that must keep their order.
 * create_document makes an empty document and gets an address for the bytes, store_bytes sends the
 * file there and hashes it on the way, and finalize_document tells Clio that the version is whole.
 * The id, version and address from the first step serve the other two. look_up_document asks for
 * the state of a document at any later time. The records here describe just those parts of Clio's
 * answers that are used.
 */
#include "clio/upload/documents.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <span>

#include "base/bytes.h"
#include "base/text.h"
#include "files/paths/file_names.h"
#include "net/url.h"
#include "os/regular_file.h"

namespace quorva::clio {
namespace {

using Object = json::Value::Object;

// Counted in bytes, so a name with letters beyond ASCII reaches it with fewer characters.
constexpr size_t kMostNameBytes = 255;
// Retries come on top of the first try: at most four requests, with three pauses between them.
constexpr int kFinalizeRetries = 3;
constexpr std::chrono::seconds kFinalizePause{1};

struct UploadPutHeader {
  std::string name;
  std::string value;
  static const json::Record record;
};

struct UploadVersionRef {
  std::string uuid;
  std::string put_url;
  std::vector<UploadPutHeader> put_headers;
  static const json::Record record;
};

struct UploadCreateResponseData {
  int64_t id = 0;
  UploadVersionRef latest_document_version;
  static const json::Record record;
};

struct UploadCreateResponse {
  UploadCreateResponseData data;
  static const json::Record record;
};

struct FinalizedVersion {
  std::optional<bool> fully_uploaded;
  static const json::Record record;
};

struct FinalizedDocumentData {
  int64_t id = 0;
  std::optional<std::string> name;
  std::optional<FinalizedVersion> latest_document_version;
  std::optional<std::string> deleted_at;
  static const json::Record record;
};

struct UploadFinalizeResponse {
  FinalizedDocumentData data;
  static const json::Record record;
};

const json::Record UploadPutHeader::record{
    "UploadPutHeader",
    json::field("name", &UploadPutHeader::name),
    json::field("value", &UploadPutHeader::value),
};

// An answer without `put_headers` is read as an empty list; the address and the uuid are required,
// as nothing can be sent or finalized without them.
const json::Record UploadVersionRef::record{
    "UploadVersionRef",
    json::field("uuid", &UploadVersionRef::uuid),
    json::field("put_url", &UploadVersionRef::put_url),
    json::field("put_headers", &UploadVersionRef::put_headers).defaulted(),
};

const json::Record UploadCreateResponseData::record{
    "UploadCreateResponseData",
    json::field("id", &UploadCreateResponseData::id),
    json::field("latest_document_version", &UploadCreateResponseData::latest_document_version),
};

const json::Record UploadCreateResponse::record{
    "UploadCreateResponse",
    json::field("data", &UploadCreateResponse::data),
};

const json::Record FinalizedVersion::record{
    "FinalizedVersion",
    json::field("fully_uploaded", &FinalizedVersion::fully_uploaded).defaulted(),
};

// Shared by two requests that ask for different fields: finalizing doesn't ask for `deleted_at`,
// looking up does. What may be missing therefore has to be defaulted.
const json::Record FinalizedDocumentData::record{
    "FinalizedDocumentData",
    json::field("id", &FinalizedDocumentData::id),
    json::field("name", &FinalizedDocumentData::name).defaulted(),
    json::field("latest_document_version", &FinalizedDocumentData::latest_document_version).defaulted(),
    json::field("deleted_at", &FinalizedDocumentData::deleted_at).defaulted(),
};

const json::Record UploadFinalizeResponse::record{
    "UploadFinalizeResponse",
    json::field("data", &UploadFinalizeResponse::data),
};

// Deletion is looked at first, so a deleted document is gone even if its version is whole. A
// missing version, a missing flag and a false one all count as unfinished.
DocumentState state_of(const FinalizedDocumentData& document) {
  if (document.deleted_at) return {DocumentState::Kind::kGone};
  const auto& version = document.latest_document_version;
  const bool is_whole = version && version->fully_uploaded == true;
  return {is_whole ? DocumentState::Kind::kFinished : DocumentState::Kind::kUnfinished, document.name};
}

// Plain http would carry the document readable over the network, so it passes only for an address
// on this computer. An address that can't be parsed is refused too.
void check_put_url(const std::string& put_url) {
  const std::optional<Url> url = parse_url(put_url);
  if (url && (url->scheme == "https" || (url->scheme == "http" && is_on_this_computer(put_url)))) return;
  throw ClioError::local(meaning(kUnsafeAddress, "the upload address is not https"));
}

std::vector<std::string> header_lines(const std::vector<UploadPutHeader>& headers) {
  std::vector<std::string> lines;
  for (const auto& [name, value] : headers) {
    // A line break inside a name or value would start another header in the request, so the whole
    // upload is refused.
    if ((name + value).find_first_of("\r\n") != std::string::npos) {
      throw ClioError::local(meaning(kUnsafeAddress, "a header of the upload holds a line break"));
    }
    if (equal_but_ascii_case(name, "Content-Length")) continue;         // The body brings its own.
    lines.push_back(value.empty() ? name + ";" : name + ": " + value);  // To curl "Name:" means none.
  }
  return lines;
}

ClioError file_changed() {
  return ClioError::local(meaning(kChangedWhileSent, "file changed while it was uploaded"));
}

// The file as a request's body, hashed as it goes out.
class SentBytes {
 public:
  explicit SentBytes(const OpenFile& file) : file_(file) {}

  // The body reads through `this`, so the object must live until the request is over. The count is
  // never set back: one object serves one sending.
  StreamedBody body() {
    return {size_of(file_.descriptor), [this](std::span<char> piece) { return read(piece); }};
  }
  // The size is asked for again here. If 1000 bytes were sent and the file has meanwhile grown to
  // 1200, the counts differ; a change that keeps the length shows in the hash. The hash is
  // finished here, so this is for one call, after the sending.
  bool were_whole_file_with(const std::string& hash) {
    return count_ == size_of(file_.descriptor) && hex(hash_.finish()) == hash;
  }

 private:
  size_t read(std::span<char> piece) {
    std::string bytes;
    try {
      // Reads at its own count and not at the descriptor's position, so the two can't get out of
      // step.
      bytes = read_at(file_.descriptor, count_, piece.size());
    } catch (const Error& error) {
      throw ClioError::local(caused_by(error.sentence(), kFileUnreadable, "read file"));
    }
    // The request has announced the size that the file had at the start. No bytes before that is
    // reached mean that the file was cut short.
    if (bytes.empty()) throw file_changed();
    hash_.add(bytes);
    count_ += bytes.size();
    std::ranges::copy(bytes, piece.begin());
    return bytes.size();
  }

  const OpenFile& file_;
  Sha256 hash_;
  uint64_t count_ = 0;
};

// Clio asks its storage whether the bytes are there, and may get no answer in time.
FinalizedDocumentData send_finalize(Client& clio, int64_t id, const std::string& uuid) {
  // The doubled braces are fmt's way to write single ones; only the first pair takes the id.
  const std::string path = fmt::format(
      "/api/v4/documents/{}.json?fields=id,name,latest_document_version{{uuid,fully_uploaded}}", id);
  for (int retries = 0;; ++retries) {
    try {
      return clio.write<UploadFinalizeResponse>("PATCH", path, {{"uuid", uuid}, {"fully_uploaded", true}})
          .data;
    } catch (const ClioError& error) {
      // Only this refusal is tried again. It is passed on when `retries` is 3, after the fourth
      // request; other errors are passed on at once.
      if (!error.is_refusal("UploadTimeoutError") || retries == kFinalizeRetries) throw;
    }
    // The wait answers false when the run is stopped, which ends the pause early.
    if (!clio.run().wait_for(kFinalizePause)) throw Stopped();
  }
}

}  // namespace

EmptyDocument create_document(Client& clio, const NewDocument& document) {
  Object data{{"name", document.name},
              {"parent", Object{{"id", document.matter_id}, {"type", "Matter"}}},
              {"description", document.description}};
  if (document.category_id) data["document_category"] = Object{{"id", *document.category_id}};
  // The binding goes by position and relies on the order of the fields in
  // UploadCreateResponseData.
  const auto [id, version] =
      clio.write<UploadCreateResponse>(
              "POST",
              "/api/v4/documents.json?fields=id,name,latest_document_version{uuid,put_url,put_headers}",
              std::move(data))
          .data;
  // Checked before the address is handed out, so that store_bytes gets none from here that was
  // refused.
  check_put_url(version.put_url);
  return {id, version.uuid, version.put_url, header_lines(version.put_headers)};
}

// `hash` is the one that the content had before the sending. The request is made just once, as the
// body can't be rewound. An answer that isn't a success becomes an API error with its status, and
// a failed connection a network error.
void store_bytes(const EmptyDocument& document, const OpenFile& file, const std::string& hash,
                 const Run& run) {
  SentBytes sent(file);
  try {
    const Reply reply = send_once({.url = document.put_url,
                                   .method = "PUT",
                                   .headers = document.put_headers,
                                   .streamed_body = sent.body()},
                                  run);
    if (!reply.ok())
      throw ClioError::api(reply.status, "S3 PUT failed: " + reply.body,
                           {kStorageRefused, {{"answer", http_status_text(reply.status)}}});
  } catch (const HttpError& error) {
    throw ClioError::network(error);
  }
  // The storage may have accepted the bytes by now. Throwing here keeps the caller from finalizing
  // a document whose content isn't what was hashed.
  if (!sent.were_whole_file_with(hash)) throw file_changed();
}

// Whoever gets an answer can rely on the kind being kFinished; the other kinds leave as an error.
DocumentState finalize_document(Client& clio, int64_t id, const std::string& uuid) {
  const DocumentState state = state_of(send_finalize(clio, id, uuid));
  if (state.kind != DocumentState::Kind::kFinished)
    throw ClioError::local(meaning(kNotWhole, "Clio did not confirm the upload"));
  return state;
}

DocumentState look_up_document(Client& clio, int64_t id) {
  const std::string path = fmt::format(
      "/api/v4/documents/{}.json?fields=id,name,deleted_at,latest_document_version{{uuid,fully_uploaded}}",
      id);
  try {
    return state_of(clio.get<UploadFinalizeResponse>(path).data);
  } catch (const ClioError& error) {
    // Clio's 404 means the same as a deletion date. Other failures are passed on, lest a broken
    // connection be taken for a document that is gone.
    if (error.status != 404) throw;
    return {DocumentState::Kind::kGone};
  }
}

std::string truncate_document_name(std::string_view name) {
  if (name.size() <= kMostNameBytes) return std::string(name);
  const size_t dot = name.rfind('.');
  // A dot at the very start makes a hidden file's name, not an extension.
  const std::string_view extension = dot == std::string_view::npos || dot == 0 ? "" : name.substr(dot);
  // The stem is cut and the extension kept: of a name of 300 bytes that ends in ".pdf", at most
  // 251 bytes of the stem stay, and 4 of the extension.
  const size_t room = kMostNameBytes - std::min(kMostNameBytes, extension.size());
  return fmt::format("{}{}", first_bytes(name.substr(0, name.size() - extension.size()), room), extension);
}

}  // namespace quorva::clio
