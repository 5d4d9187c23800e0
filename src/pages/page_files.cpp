#include "pages/page_files.h"

#include <algorithm>
#include <span>
#include <utility>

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

std::string& environment() {
  static std::string& script = *new std::string;
  return script;
}

}  // namespace

void tell_pages_service(const std::string& address) {
  environment() = "globalThis.quorvaService = \"" + address + "\";\n";
}

PageFile find_page_file(std::string_view path) {
  if (path == "/_app/env.js") return {"text/javascript", environment()};
  std::span<const EmbeddedFile> files = embedded_files();
  auto file = std::ranges::find(files, path, &EmbeddedFile::path);
  if (file == files.end() && !path.starts_with("/assets/")) {
    file = std::ranges::find(files, "/index.html", &EmbeddedFile::path);
  }
  if (file == files.end()) return {};
  return {type_of(file->path), {file->begin, file->end}};
}

}  // namespace quorva
