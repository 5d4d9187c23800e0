/*
 * Checks that files which belong to another file, such as subtitles, checksums or the parts of a
 * map, end up where that file goes. The fixture writes real files into a sandbox and fills two
 * lists, one of planned moves and one of files that stay; the functions under test change both in
 * place and may shift an entry from one to the other. keep_companions_with_their_files moves
 * companions regardless of their own row, while send_companions_along, as called here, mostly
 * respects a model's choice.
 */
#include "sort/planners/companions.h"

#include <gmock/gmock.h>

#include <algorithm>

#include "sort/plan/reasons.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

using testing::UnorderedElementsAre;

class Companions : public testing::Test {
 protected:
  // The file is really written, and the path returned by the sandbox becomes the row's source
  // path. The content matters for the test of downloads, where an empty file is needed.
  void moves(const std::string& file, std::string folder, std::optional<std::string> rename = {},
             const char* content = "x") {
    plan_.push_back({file, std::move(folder), std::move(rename), {}, {}, sandbox_.write(file, content)});
  }
  void stays(const std::string& file) {
    left_.push_back({file, Sentence("already filed"), sandbox_.write(file, "x")});
  }

  std::vector<std::string> places() {
    keep_companions_with_their_files(plan_, left_);
    return lines();
  }
  std::vector<std::string> lines() const {
    std::vector<std::string> lines;
    for (const SortingPlan& row : plan_)
      lines.push_back(row.file + " > " + row.target_folder + (row.rename ? "/" + *row.rename : ""));
    for (const LeftInPlaceItem& item : left_) lines.push_back(item.file + " stays");
    return lines;
  }

  Sandbox sandbox_;
  std::vector<SortingPlan> plan_;
  std::vector<LeftInPlaceItem> left_;
};

TEST_F(Companions, GoWhereTheirFileGoes) {
  // Film.jpg shares the stem as well, but the subtitles follow the video. A companion takes over a
  // rename too: IMG_1.jpg.xmp keeps its ".xmp" behind the new name of the picture. alone.sig has
  // no file to follow, and old/Film.srt lies in another folder than Film.mp4, so both keep their
  // rows.
  moves("Film.jpg", "Images");
  moves("Film.mp4", "Videos/2019");
  moves("Film.en.forced.srt", "Videos/2024");
  moves("debian.iso", "Archives");
  moves("debian.iso.sha256", "Other");
  moves("IMG_1.jpg", "Images", "2019-06-21 IMG_1.jpg");
  moves("IMG_1.jpg.xmp", "Other");
  moves("alone.sig", "Other");
  moves("old/Film.srt", "Videos/2001");
  EXPECT_THAT(places(),
              UnorderedElementsAre("Film.jpg > Images", "Film.mp4 > Videos/2019",
                                   "Film.en.forced.srt > Videos/2019", "debian.iso > Archives",
                                   "debian.iso.sha256 > Archives", "IMG_1.jpg > Images/2019-06-21 IMG_1.jpg",
                                   "IMG_1.jpg.xmp > Images/2019-06-21 IMG_1.jpg.xmp", "alone.sig > Other",
                                   "old/Film.srt > Videos/2001"));
  // The reason is replaced by one that names the file followed, so the user can see why the folder
  // changed.
  const auto subtitles = std::ranges::find(plan_, "Film.en.forced.srt", &SortingPlan::file);
  EXPECT_EQ(subtitles->reason, Sentence(kBelongsTo, {{"file", "Film.mp4"}}));
}

TEST_F(Companions, StayWithTheirFileOrLeaveWithIt) {
  // Entries change lists in both directions: a.srt had a move but stays with its film, and
  // b.zip.asc was to stay but goes with its archive.
  stays("Films/a.mkv");
  moves("Films/a.srt", "Other");
  moves("in/b.zip", "Archives");
  stays("in/b.zip.asc");
  EXPECT_THAT(places(), UnorderedElementsAre("Films/a.mkv stays", "Films/a.srt stays", "in/b.zip > Archives",
                                             "in/b.zip.asc > Archives"));
}

// A model may have a reason to part a film from its subtitles. The parts of a map are worthless alone.
TEST_F(Companions, OfAModelsPlanOnlyWhatItForgotGoesAlong) {
  // Film.srt has a row of its own and keeps it. sea.xmp was left behind, so it follows sea.jpg and
  // takes the new stem, becoming Sea.xmp. The parts of the two maps go to Maps even where the plan
  // said otherwise, and notes.xml belongs to nothing and stays.
  moves("Film.mp4", "Films");
  moves("Film.srt", "Subtitles");
  moves("sea.jpg", "Photos", "Sea.jpg");
  stays("sea.xmp");
  moves("alps.tif", "Maps");
  moves("alps.tif.aux.xml", "Data");
  stays("alps.tfw");
  moves("roads.shp", "Maps");
  moves("roads.dbf", "Tables");
  stays("notes.xml");
  send_companions_along(plan_, left_, true);
  EXPECT_THAT(lines(), UnorderedElementsAre("Film.mp4 > Films", "Film.srt > Subtitles",
                                            "sea.jpg > Photos/Sea.jpg", "sea.xmp > Photos/Sea.xmp",
                                            "alps.tif > Maps", "alps.tif.aux.xml > Maps", "alps.tfw > Maps",
                                            "roads.shp > Maps", "roads.dbf > Maps", "notes.xml stays"));
}

TEST_F(Companions, SavedPagesAndRunningDownloadsAreNotTouched) {
  // A page and its "_files" folder stay together, since moving either would break the links
  // between them. tax_files has no page beside it and is treated as an ordinary folder.
  moves("Recipe.html", "Documents");
  moves("Recipe_files/cake.png", "Images");
  moves("plain.html", "Documents");
  moves("tax_files/bill.pdf", "Documents");
  // This partial file is on disk but in neither list, so it has to be found by looking into the
  // folder. It marks the empty film.mp4 as a download still running. fi.txt is empty as well, but
  // sharing its first letters with the partial file is not enough to hold it back.
  sandbox_.write("film.x7Qa.mp4.part", "half");
  moves("film.mp4", "Videos", {}, "");
  moves("fi.txt", "Documents", {}, "");
  EXPECT_THAT(places(), UnorderedElementsAre("Recipe.html stays", "Recipe_files/cake.png stays",
                                             "plain.html > Documents", "tax_files/bill.pdf > Documents",
                                             "film.mp4 stays", "fi.txt > Documents"));
}

}  // namespace
}  // namespace quorva
