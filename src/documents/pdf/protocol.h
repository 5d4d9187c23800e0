// What Quorva and its small program quorva-pdf agree on. A broken PDF can crash its parser, fill the memory
// or never end, so PDF files are only ever parsed in that child process.
//
//   quorva-pdf --pdf-text
//     reads the file that is its standard input, and writes each page's text with kPageEnd behind it.
//
//   quorva-pdf --pdf-raster <pdf> <out_dir> <resource_dir>
//     says "PAGES n", "BADPDF" or "IOERR errno". Then it answers each line "R i" with "OK i", when it has
//     drawn that page into out_dir/page-i.png, or with "SKIP i". "Q" ends it.
#pragma once

#include <cstdint>

namespace quorva::pdf_protocol {

constexpr char kPageEnd = '\0';
constexpr int kExitLocked = 10;   // It needs a password.
constexpr int kExitRefused = 11;  // It is no PDF, or a damaged one.

constexpr uint64_t kMostRasterPages = 25;
constexpr const char* kRasterUsage = "usage: --pdf-raster <pdf> <out_dir> <resource_dir>\n";

}  // namespace quorva::pdf_protocol
