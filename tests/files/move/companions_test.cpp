/*
 * Plans moves for some files of a small folder and checks which files find_companions() ties to
 * which other file. The result depends both on the names and on what the plan already says.
 */
#include "files/move/companions.h"

#include <gtest/gtest.h>

#include <map>

#include "tests/sandbox.h"

namespace quorva {
namespace {

TEST(FindCompanions, WhatBelongsToAFileGoesAlongUnlessItMayBeApart) {
  Sandbox sandbox;
  for (const char* file :
       {"film.mkv", "film.en.srt", "film.de.srt", "IMG_1.jpg", "IMG_1.jpg.xmp", "IMG_2.jpg"})
    sandbox.write(file, file);
  std::vector<MeantMove> moves;
  // "film.en.srt" and "IMG_2.jpg" get no move of their own.
  for (const auto& [file, folder] : std::map<std::string, std::string>{{"film.mkv", "Films"},
                                                                       {"film.de.srt", "Subtitles"},
                                                                       {"IMG_1.jpg", "Sea"},
                                                                       {"IMG_1.jpg.xmp", "Edits"}})
    moves.push_back({sandbox / file, sandbox / folder / file});

  std::map<std::string, std::string> found;
  for (const auto& [path, file] : find_companions(moves)) found[path] = file;
  // "film.de.srt" keeps its own move, but "IMG_1.jpg.xmp" is tied to its picture although "Edits"
  // was planned for it.
  EXPECT_EQ(found, (std::map<std::string, std::string>{{sandbox / "film.en.srt", sandbox / "film.mkv"},
                                                       {sandbox / "IMG_1.jpg.xmp", sandbox / "IMG_1.jpg"}}));
}

}  // namespace
}  // namespace quorva
