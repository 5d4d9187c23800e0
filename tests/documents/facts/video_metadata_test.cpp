/*
 * Builds videos box by box and checks the display size, the turn and the location read from them.
 * The cases cover a movie box behind a huge block of media, values that have to be found in a
 * second place, and the text form of locations.
 */
#include "documents/facts/video_metadata.h"

#include <gtest/gtest.h>

#include "tests/documents/facts/photo.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

TEST(VideoMetadata, FindsTheMovieBehindGigabytes) {
  const Sandbox sandbox;
  constexpr uint64_t kMedia = 5'000'000'000;
  // A size of 1 says that the real one follows in 64 bits. It exceeds 32 bits and includes this
  // header, so the movie box starts exactly at kMedia.
  const auto video = sandbox.write("a.MP4", be(1, 4) + "mdat" + be(kMedia, 8));
  // Growing the file leaves a hole, so the gigabytes needn't be written.
  std::filesystem::resize_file(video, kMedia);
  std::ofstream(video, std::ios::app) << upright_movie("+37.7749-122.4194+010.000/");
  EXPECT_EQ(read_video_metadata(video).size, (VideoMetadata::DisplaySize{1080, 1920, 90}));
  EXPECT_EQ(read_video_metadata(video).location, (Coordinates{37.7749, -122.4194}));
  EXPECT_EQ(read_video_metadata(sandbox.write("a.mkv", upright_movie("+1+2/"))).size, std::nullopt);
}

TEST(VideoMetadata, FallsBackOnTheSampleAndOnUserData) {
  const std::string samples = box("stsd", zeros(8) + box("avc1", zeros(24) + be(640, 2) + be(480, 2)));
  // Version 1 has longer times, hence 52 bytes before the matrix. The track's own size is zero, so
  // 640 by 480 comes from the sample and is swapped for the turn of 270.
  const std::string track = box("tkhd", "\1" + zeros(51) + be(0, 4) + be(-0x10000, 4) + zeros(36)) +
                            box("mdia", box("hdlr", zeros(8) + "vide") + box("minf", box("stbl", samples)));
  // The length of 9 covers "+48.5+002" without the slash.
  const std::string movie = box("trak", track) + box("udta", box("\xA9xyz", be(9, 2) + "en+48.5+002/"));
  // A size of zero means that the box runs to the end of the file.
  const VideoMetadata video = read_video_metadata(Sandbox().write("a.3gp", zeros(4) + "moov" + movie));
  EXPECT_EQ(video.size, (VideoMetadata::DisplaySize{480, 640, 270}));
  EXPECT_EQ(video.location, (Coordinates{48.5, 2}));
}

TEST(VideoMetadata, OnlyDecimalDegreesAreALocation) {
  EXPECT_EQ(iso6709_to_coordinates("-1.5+2/CRS"), (Coordinates{-1.5, 2}));
  // Degrees with minutes, a missing sign, a single number, an exponent and a doubled sign are all
  // refused.
  for (const char* text : {"+4851.52+00217.58/", "37.77-122.41/", "+1/", "+1e1+2/", "++1+2", ""}) {
    EXPECT_EQ(iso6709_to_coordinates(text), std::nullopt) << text;
  }
}

}  // namespace
}  // namespace quorva
