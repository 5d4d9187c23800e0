// The kinds into which files fall by their names alone, and what their folders are called.
#pragma once

#include <array>
#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

namespace quorva::without_model {

enum class FileKind {
  kDocuments,
  kSpreadsheets,
  kPresentations,
  kImages,
  kVideos,
  kMusic,
  kArchives,
  kPrograms,
  kScreenshots,
  kBooks,
  kFonts,
  kCode,
  kData,
  kCalendars,
  kContacts,
  kModels,
  kOther,
};
constexpr size_t kFileKinds = static_cast<size_t>(FileKind::kOther) + 1;

FileKind kind_of_file(std::string_view name);
// Where a file also fits when its own kind has no folder: a screenshot is an image. Else the kind itself.
FileKind broader_kind(FileKind kind);

// "Pictures", "Fotos" and "이미지" all mean images, in whatever language the person works.
std::optional<FileKind> kind_meant_by(std::string_view folder_name);

// "pdf" for "PDFs": such a folder takes no other documents. Empty for the folders of whole kinds.
std::string_view type_meant_by(std::string_view folder_name);

struct KindName {
  std::string_view usual;
  std::string_view other;  // For a sorted folder that has the usual name itself.
};

// What folders are called in one language.
struct FolderWords {
  std::string_view language;  // As pages name it: "German".
  std::array<KindName, kFileKinds> kinds;
  std::string_view undated;  // The folder beside those of the years.

  const KindName& operator[](FileKind kind) const { return kinds[static_cast<size_t>(kind)]; }
};
const FolderWords& folder_words(std::string_view language);  // English for those that are not known here.

}  // namespace quorva::without_model
