// Small PDF files for tests, and scripts that stand in for the programs that read them.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "tests/sandbox.h"

namespace quorva {

// What draws these words; "\\344" in them is "ä", and "\\1" the ligature "ffi".
inline std::string words_at(int x, int y, const std::string& words) {
  return "BT /F 20 Tf " + std::to_string(x) + " " + std::to_string(y) + " Td (" + words + ") Tj ET\n";
}

// What draws a form that draws the next ten times, twenty deep: it never ends.
constexpr const char* kEndlessPage = "/X Do";

// Of each page, what draws it.
inline std::string pdf_of(const std::vector<std::string>& pages,
                          const std::string& shape = "/MediaBox[0 0 595.28 841.89]") {
  const auto stream = [](const std::string& facts, const std::string& bytes) {
    return "<<" + facts + "/Length " + std::to_string(bytes.size()) + ">>stream\n" + bytes + "\nendstream";
  };
  const auto link = [](size_t object) { return " " + std::to_string(object) + " 0 R"; };
  std::vector<std::string> objects{
      "<</Type/Catalog/Pages 2 0 R>>", "",
      "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/ToUnicode 4 0 R/Encoding/WinAnsiEncoding>>",
      stream("", "1 beginbfchar <01> <FB03> endbfchar")};
  for (int depth = 1; depth <= 20; ++depth) {
    objects.push_back(
        stream("/Subtype/Form/BBox[0 0 9 9]/Resources<</XObject<</X" + link(objects.size() + 2) + ">>>>",
               depth < 20 ? "/X Do /X Do /X Do /X Do /X Do /X Do /X Do /X Do /X Do /X Do" : ""));
  }
  std::string kids;
  for (const std::string& page : pages) {
    objects.push_back(stream("", page));
    objects.push_back("<</Type/Page/Parent 2 0 R" + shape + "/Contents" + link(objects.size()) +
                      "/Resources<</Font<</F 3 0 R>>/XObject<</X 5 0 R>>>>>>");
    kids += link(objects.size());
  }
  objects[1] = "<</Type/Pages/Count " + std::to_string(pages.size()) + "/Kids[" + kids + "]>>";
  std::string file = "%PDF-1.4\n";  // Readers find the objects without a table of them.
  for (size_t i = 0; i < objects.size(); ++i)
    file += std::to_string(i + 1) + " 0 obj\n" + objects[i] + "\nendobj\n";
  return file + "trailer\n<</Root 1 0 R>>\n%%EOF\n";
}

// It wants a password.
inline std::string locked_pdf() {
  const std::string key = "<" + std::string(64, 'a') + ">";
  std::string locked = pdf_of({words_at(50, 700, "secret")});
  return locked.insert(locked.find("/Root"),
                       "/Encrypt<</Filter/Standard/V 1/R 2/P -1/O" + key + "/U" + key + ">>/ID[<ab><ab>]");
}

inline std::filesystem::path write_script(const Sandbox& sandbox, std::string_view name,
                                          const std::string& lines) {
  const std::filesystem::path script =
      sandbox.write(name, "#!/bin/sh\ncd '" + sandbox.path().native() + "'\n" + lines + "\n");
  std::filesystem::permissions(script, std::filesystem::perms::owner_all);
  return script;
}

}  // namespace quorva
