/*
 * Writes bare PDF objects and checks when little text beside page-sized pictures means a scan.
 */
#include "documents/pdf/stamped_scan.h"

#include <gtest/gtest.h>

#include "tests/documents/bytes.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

TEST(StampedScan, HasPagesThatArePicturesAndNextToNoText) {
  const Sandbox sandbox;
  const auto is_scan = [&](const std::string& bytes, size_t text, const char* name = "a.PDF") {
    return is_stamped_scan(sandbox.write(name, bytes), std::string(text, 'x'));
  };
  const std::string page =
      "12 0 obj <</Subtype /Image/DecodeParms<</K -1>>/Width 1240 /Height 1754>> stream\xff endstream "
      "endobj ";
  const std::string logo = "7 0 obj <</Width 200/Height 100/Subtype/Image>> stream endstream endobj ";
  EXPECT_TRUE(is_scan(page, 40));
  EXPECT_FALSE(is_scan(page, 400));
  // 400 letters over five pictures are 80 each, few enough; over one picture they are too many.
  EXPECT_TRUE(is_scan(repeated(page, 5), 400));
  EXPECT_FALSE(is_scan(page, 40, "a.txt"));
  EXPECT_FALSE(is_scan(logo, 40));
  // Inline image filters whose names merely begin with "/Image" are no pictures.
  EXPECT_FALSE(is_scan("9 0 obj [/ImageB /ImageC] endobj", 40));
  EXPECT_FALSE(is_scan("/Image", 40));
  EXPECT_FALSE(is_stamped_scan(sandbox / "gone.pdf", "stamp"));
}

}  // namespace
}  // namespace quorva
