#include "pages/page_files.h"

#include <fmt/format.h>

#include <algorithm>
#include <mutex>
#include <set>
#include <span>
#include <string>
#include <utility>

#include "json/value.h"
#include "net/endpoints.h"
#include "pages/embedded_files.h"

namespace quorva {
namespace {

std::string_view type_of(std::string_view path) {
  static constexpr std::pair<std::string_view, std::string_view> kTypes[] = {
      {".html", "text/html"},        {".js", "text/javascript"}, {".css", "text/css"},
      {".json", "application/json"}, {".svg", "image/svg+xml"},  {".png", "image/png"},
      {".woff2", "font/woff2"},      {".txt", "text/plain"},
  };
  for (const auto& [ending, type] : kTypes) {
    if (path.ends_with(ending)) return type;
  }
  return "application/octet-stream";
}

// What pages cannot know when they are built. A text is kept for good, because whoever asked may still read it.
std::string_view environment() {
  static std::mutex lock;
  static std::set<std::string>& texts = *new std::set<std::string>;
  std::lock_guard hold(lock);
  const std::string service = json::json_quote_text(address_of(Endpoint::kService));
  return *texts.insert(fmt::format("export const service = {};\n", service)).first;
}

}  // namespace

PageFile find_page_file(std::string_view path) {
  if (path == "/_app/env.js") return {type_of(path), environment()};
  std::span<const EmbeddedFile> files = embedded_files();
  auto file = std::ranges::find(files, path, &EmbeddedFile::path);
  if (file == files.end() && !path.starts_with("/assets/")) {
    file = std::ranges::find(files, "/index.html", &EmbeddedFile::path);
  }
  if (file == files.end()) return {};
  return {type_of(file->path), {file->begin, file->end}};
}

}  // namespace quorva
