/*
 * Tells a file's kind by comparing its first bytes with a table of signatures, taken from top to
 * bottom. A row names a kind, a place and the bytes expected there, and may add a check for bytes
 * that several kinds share or that a text could begin with. The small functions before the table
 * are those checks; they look only at the bytes given, so what lies further back counts as not
 * found. The one kind that may need the file itself is the older Office format, whose list of
 * streams is then read to learn which program wrote it.
 */
#include "documents/facts/file_signatures.h"

#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <string>

#include "base/text.h"
#include "documents/text/compound_file.h"
#include "os/regular_file.h"

namespace quorva {
namespace {

using namespace std::literals;

// The place is compared first because substr() throws when it lies beyond the end. Empty input
// therefore matches no row at all.
bool has_at(std::string_view bytes, size_t place, std::string_view magic) {
  return place < bytes.size() && bytes.substr(place).starts_with(magic);
}

// A little-endian number; 0 behind the end.
uint32_t number_at(std::string_view bytes, size_t place, size_t length) {
  // For example, the bytes 34 12 give 0x1234.
  uint32_t number = 0;
  for (size_t i = 0; i < length && place + i < bytes.size(); ++i) {
    // The step through unsigned char keeps bytes from 0x80 up from being extended with their sign,
    // which would set all the higher bits.
    number |= static_cast<uint32_t>(static_cast<unsigned char>(bytes[place + i])) << (8 * i);
  }
  return number;
}

// "MZ" is only the old DOS header; the number at 0x3c tells where the real one begins. When that
// lies behind the bytes given, the file doesn't count as a Windows program and the later rows get
// their turn.
bool is_windows_program(std::string_view bytes) {
  return has_at(bytes, number_at(bytes, 0x3c, 4), "PE\0\0"sv);
}

// A bundle of programs for several processors begins like a Java class, with their small number in this
// place.
bool has_java_version(std::string_view bytes) {
  // This is the low byte of the class file's major version, which starts at 45; Java 8 writes 52.
  // A bundle for two processors has 2 here, fails, and is caught by the later Mach-O row with the
  // same magic.
  return bytes.size() > 7 && static_cast<unsigned char>(bytes[7]) >= 45;
}

bool is_object_file(std::string_view bytes) {
  // The COFF header is 20 bytes long. Without the length check, number_at() would answer 0 for
  // shorter input, and anything short that begins with the two magic bytes would pass.
  return bytes.size() >= 20 && number_at(bytes, 16, 2) == 0;  // Only programs have an optional header.
}

// "BM" could begin a text. A bitmap has four reserved zero bytes at 6 and a header size from 12 to
// 124 at 14; input too short for that reads as size 0 and fails.
bool is_bitmap(std::string_view bytes) {
  const uint32_t header = number_at(bytes, 14, 4);
  return number_at(bytes, 6, 4) == 0 && header >= 12 && header <= 124;
}

// Asks for at least one icon, and for the zero that the first entry, beginning at byte 6, keeps in
// its reserved fourth byte.
bool has_icons(std::string_view bytes) {
  return number_at(bytes, 4, 2) > 0 && has_at(bytes, 9, "\0"sv);
}

// Matroska and WebM share their magic, since both are EBML files. The name of the document type
// near the beginning tells them apart.
bool is_matroska(std::string_view bytes) {
  return bytes.substr(0, 64).find("matroska") != std::string_view::npos;
}
bool is_webm(std::string_view bytes) {
  return bytes.substr(0, 64).find("webm") != std::string_view::npos;
}

// "The free..." is a text.
bool begins_with_size(std::string_view bytes) {
  // The four bytes before the type are a big-endian size, whose first byte is zero for anything
  // below 16 MB. A text has no zero byte there.
  return bytes.substr(0, 4).find('\0') != std::string_view::npos;
}

// The byte after "ID3" is the major version, 2 to 4. In a text such as "ID3 tags" it is a space,
// which is 32.
bool is_tag_version(std::string_view bytes) {
  return bytes.size() > 3 && bytes[3] >= 2 && bytes[3] <= 4;
}
// The version is stored times 1000: the bytes 96 0f are 3990. A text that begins with "MAC OS"
// gives 21327 and is turned down.
bool is_monkeys_version(std::string_view bytes) {
  const uint32_t version = number_at(bytes, 4, 2);
  return version >= 3000 && version < 8000;
}
// Bytes 4 to 7 are the little-endian length, so a zero in the last of them means less than 16 MB.
// A text has no zero there.
bool is_short_flash(std::string_view bytes) {
  return bytes.size() > 7 && bytes[7] == '\0';
}
// "LP" is too short to prove anything, so one of the known version numbers must stand at byte 8 as
// well.
bool is_embedded_font(std::string_view bytes) {
  const uint32_t version = number_at(bytes, 8, 4);
  return version == 0x00010000 || version == 0x00020001 || version == 0x00020002;
}
// The oldest text form of cpio has a header of 76 octal digits, the newer ones a longer header of
// hex digits. Looking at the first 76 covers both and keeps out texts that merely begin with 0707.
bool is_archive_header(std::string_view bytes) {
  constexpr size_t kShortestHeader = 76;
  const auto is_hex = [](char c) { return "0123456789abcdefABCDEF"sv.find(c) != std::string_view::npos; };
  return bytes.size() >= kShortestHeader && std::ranges::all_of(bytes.substr(0, kShortestHeader), is_hex);
}

// --- Files that hold files ---

// Whether one of the first files in a zip archive lies in the folder and is XML: a part of an Office
// document.
bool has_part_in(std::string_view zip, std::string_view folder) {
  constexpr std::string_view kEntry = "PK\x03\x04";
  constexpr size_t kNameLength = 26;
  constexpr size_t kName = 30;
  // Jumps from one local header to the next by searching for its mark, without trusting the sizes
  // in between. A mark that turns up by chance inside compressed data does little harm, as the
  // name behind it must fit, too. For "word/document.xml" the length read at 26 is 17, and the
  // name is taken from 30.
  for (size_t entry = 0; entry != std::string_view::npos; entry = zip.find(kEntry, entry + 1)) {
    // The entries only move towards the end, so once one header is cut off no later one can be
    // whole.
    if (entry + kName > zip.size()) break;
    const std::string_view name = zip.substr(entry + kName, number_at(zip, entry + kNameLength, 2));
    if (name.starts_with(folder) && (name.ends_with(".xml") || name.ends_with(".rels"))) return true;
  }
  return false;
}
bool is_docx(std::string_view bytes) {
  return has_part_in(bytes, "word/");
}
bool is_xlsx(std::string_view bytes) {
  return has_part_in(bytes, "xl/");
}
bool is_pptx(std::string_view bytes) {
  return has_part_in(bytes, "ppt/");
}

// Others than the standard's own form have something between the name of the first file and its content.
bool is_epub(std::string_view zip) {
  constexpr size_t kExtraLength = 28;
  constexpr std::string_view kName = "mimetype";
  // The content begins behind the name and the extra field: at 38 without one, at 42 when it has 4
  // bytes.
  return has_at(zip, 30, kName) &&
         has_at(zip, 30 + kName.size() + number_at(zip, kExtraLength, 2), "application/epub+zip");
}

// Whether the older Office format holds a stream of that name, or begins with the content of one: the list of
// names may come late.
bool has_stream(std::string_view bytes, std::string_view name,
                std::initializer_list<std::string_view> begins) {
  // The header of the format takes the first 512 bytes, and the first sector of content follows
  // it.
  constexpr size_t kFirstContent = 512;
  std::string wide;
  // Names are stored as UTF-16, low byte first, so "W" is looked for as 57 00.
  for (const char c : name) wide.append({c, '\0'});
  return bytes.find(wide) != std::string_view::npos ||
         std::ranges::any_of(begins, [&](auto begin) { return has_at(bytes, kFirstContent, begin); });
}
bool is_doc(std::string_view bytes) {
  return has_stream(bytes, "WordDocument", {"\xec\xa5"});
}
bool is_xls(std::string_view bytes) {
  // The zero at the end of "Book" is widened like the letters and makes the name end there; a
  // stream called "Bookmarks" doesn't count.
  return has_stream(bytes, "Workbook", {"\x09\x08\x10\x00"sv}) || has_stream(bytes, "Book\0"sv, {});
}
bool is_ppt(std::string_view bytes) {
  // Literals with a zero byte need the sv suffix. Without it they end at the first zero, and the
  // one that starts with a zero would shrink to nothing and fit any content.
  return has_stream(bytes, "PowerPoint Document",
                    {"\x00\x6e\x1e\xf0"sv, "\xa0\x46\x1d\xf0", "\x0f\x00\xe8\x03"sv});
}

// --- Texts ---

bool begins_with_tag(std::string_view bytes, std::initializer_list<std::string_view> tags) {
  if (bytes.starts_with("\xef\xbb\xbf")) bytes.remove_prefix(3);
  // For input of nothing but blanks the search gives npos, which min() turns into the whole
  // length; remove_prefix() must not get more than that.
  bytes.remove_prefix(std::min(bytes.find_first_not_of(" \t\r\n"), bytes.size()));
  return std::ranges::any_of(
      tags, [&](std::string_view tag) { return equal_but_ascii_case(bytes.substr(0, tag.size()), tag); });
}
bool is_html(std::string_view bytes) {
  return begins_with_tag(bytes, {"<!doctype html", "<html", "<head", "<body"});
}
bool is_xml(std::string_view bytes) {
  return begins_with_tag(bytes, {"<?xml"});
}
// Looks at the first line only and cuts off its options: "#!/bin/bash -e" becomes "#!/bin/bash",
// which ends with "sh". "#!/usr/bin/env python3" doesn't.
bool is_for_a_shell(std::string_view bytes) {
  std::string_view line = bytes.substr(0, bytes.find('\n'));
  return trim(line.substr(0, line.find(" -"))).ends_with("sh");
}

// One row of the table. The check is called only after the magic has matched, and it gets all the
// first bytes, not just those from the place on.
struct Signature {
  std::string_view mime_type;
  size_t place;
  std::string_view magic;
  bool (*fits)(std::string_view bytes) = nullptr;  // Where the magic alone could be something else.
};

// The answer when the format is certain but the program isn't. mime_type_of_content() compares
// with it to decide whether to open the file, so the table must use this same constant.
constexpr std::string_view kSomeOldOffice = "application/x-ole-storage";
// Shared by the rows for Word, Excel and PowerPoint and by the general one, which has no check and
// so must stand behind them.
constexpr std::string_view kOldOffice = "\xd0\xcf\x11\xe0\xa1\xb1\x1a\xe1";

// The first that fits counts.
constexpr Signature kSignatures[] = {
    {"application/wasm", 0, "\0asm"sv},
    {"application/x-executable", 0, "\177ELF"},
    {"application/vnd.microsoft.portable-executable", 0, "MZ", is_windows_program},
    {"application/java", 0, "\xca\xfe\xba\xbe", has_java_version},
    {"application/x-llvm", 0, "BC\xc0\xde"},
    {"application/x-mach-binary", 0, "\xfe\xed\xfa\xce"},
    {"application/x-mach-binary", 0, "\xfe\xed\xfa\xcf"},
    {"application/x-mach-binary", 0, "\xce\xfa\xed\xfe"},
    {"application/x-mach-binary", 0, "\xcf\xfa\xed\xfe"},
    {"application/x-mach-binary", 0, "\xca\xfe\xba\xbe"},
    {"application/vnd.android.dex", 0, "dex\n0"},
    {"application/vnd.android.dey", 0, "dey\n0"},
    {"application/x-x509-ca-cert", 0, "\x30\x82", [](auto bytes) { return has_at(bytes, 4, "\x30\x82"); }},
    {"application/x-executable", 0, "\x4c\x01", is_object_file},
    {"application/x-executable", 0, "\x64\x86", is_object_file},
    {"application/x-x509-ca-cert", 0, "-----BEGIN CERTIFICATE-----"},
    {"application/epub+zip", 30, "mimetypeapplication/epub+zip"},
    {"application/x-mobipocket-ebook", 60, "BOOKMOBI"},

    {"image/jpeg", 0, "\xff\xd8\xff"},
    {"image/jp2", 0, "\0\0\0\x0cjP  \r\n\x87\n"sv},
    {"image/png", 0, "\x89PNG\r\n\x1a\n"},
    {"image/gif", 0, "GIF87a"},
    {"image/gif", 0, "GIF89a"},
    {"image/webp", 8, "WEBP", [](auto bytes) { return has_at(bytes, 0, "RIFF"); }},
    {"image/x-canon-cr2", 8, "CR\x02", [](auto bytes) { return has_at(bytes, 0, "II*\0"sv); }},
    {"image/tiff", 0, "II*\0"sv},
    {"image/tiff", 0, "MM\0*"sv},
    {"image/tiff", 0, "II+\0"sv},
    {"image/tiff", 0, "MM\0+"sv},
    {"image/bmp", 0, "BM", is_bitmap},
    {"image/vnd.ms-photo", 0, "II\xbc\x01"},
    {"image/vnd.adobe.photoshop", 0, "8BPS\0"sv},
    {"image/vnd.microsoft.icon", 0, "\0\0\x01\0"sv, has_icons},
    {"image/heif", 4, "ftyphei"},
    {"image/heif", 4, "ftyphev"},
    {"image/heif", 4, "ftypmif1"},
    {"image/heif", 4, "ftypmsf1"},
    {"image/avif", 4, "ftypavi"},
    {"image/jxl", 0, "\xff\x0a"},
    {"image/jxl", 0, "\0\0\0\x0cJXL \r\n\x87\n"sv},
    {"image/openraster", 30, "mimetypeimage/openraster"},
    {"image/vnd.djvu", 0, "AT&TFORM"},

    {"video/mp4", 4, "ftypiso"},
    {"video/mp4", 4, "ftypmp4"},
    {"video/mp4", 4, "ftypavc1"},
    {"video/mp4", 4, "ftypdash"},
    {"video/mp4", 4, "ftypMSNV"},
    {"video/mp4", 4, "ftypF4V"},
    {"video/x-m4v", 4, "ftypM4V"},
    {"video/x-matroska", 0, "\x1a\x45\xdf\xa3", is_matroska},
    {"video/webm", 0, "\x1a\x45\xdf\xa3", is_webm},
    {"video/quicktime", 4, "ftypqt"},
    {"video/quicktime", 4, "moov", begins_with_size},
    {"video/quicktime", 4, "mdat", begins_with_size},
    {"video/quicktime", 4, "wide", begins_with_size},
    {"video/quicktime", 4, "free", begins_with_size},
    {"video/x-msvideo", 8, "AVI ", [](auto bytes) { return has_at(bytes, 0, "RIFF"); }},
    {"video/x-ms-wmv", 0, "\x30\x26\xb2\x75\x8e\x66\xcf\x11"},
    {"video/mpeg", 0, "\0\0\x01\xba"sv},
    {"video/mpeg", 0, "\0\0\x01\xb3"sv},
    {"video/x-flv", 0, "FLV\x01"},

    {"audio/midi", 0, "MThd"},
    {"audio/mpeg", 0, "ID3", is_tag_version},
    {"audio/mpeg", 0, "\xff\xfb"},
    {"audio/mpeg", 0, "\xff\xfa"},
    {"audio/mpeg", 0, "\xff\xf3"},
    {"audio/mpeg", 0, "\xff\xf2"},
    {"audio/m4a", 4, "ftypM4A"},
    {"audio/m4a", 4, "ftypM4B"},
    {"audio/opus", 28, "OpusHead", [](auto bytes) { return has_at(bytes, 0, "OggS"); }},
    {"audio/ogg", 0, "OggS"},
    {"audio/x-flac", 0, "fLaC"},
    {"audio/x-wav", 8, "WAVE", [](auto bytes) { return has_at(bytes, 0, "RIFF"); }},
    {"audio/amr", 0, "#!AMR"},
    {"audio/aac", 0, "\xff\xf1"},
    {"audio/aac", 0, "\xff\xf9"},
    {"audio/x-aiff", 8, "AIF", [](auto bytes) { return has_at(bytes, 0, "FORM"); }},
    {"audio/x-dsf", 0, "DSD \x1c"},
    {"audio/x-ape", 0, "MAC ", is_monkeys_version},

    {"application/font-woff", 0, "wOFF"},
    {"application/font-woff", 0, "wOF2"},
    {"application/font-sfnt", 0, "\0\x01\0\0\0"sv},
    {"application/font-sfnt", 0, "OTTO\0"sv},

    {"application/msword", 0, kOldOffice, is_doc},
    {"application/vnd.openxmlformats-officedocument.wordprocessingml.document", 0, "PK\x03\x04", is_docx},
    {"application/vnd.ms-excel", 0, kOldOffice, is_xls},
    {"application/vnd.openxmlformats-officedocument.spreadsheetml.sheet", 0, "PK\x03\x04", is_xlsx},
    {"application/vnd.ms-powerpoint", 0, kOldOffice, is_ppt},
    {"application/vnd.openxmlformats-officedocument.presentationml.presentation", 0, "PK\x03\x04", is_pptx},
    {"application/vnd.oasis.opendocument.text", 30, "mimetypeapplication/vnd.oasis.opendocument.text"},
    {"application/vnd.oasis.opendocument.spreadsheet", 30,
     "mimetypeapplication/vnd.oasis.opendocument.spreadsheet"},
    {"application/vnd.oasis.opendocument.presentation", 30,
     "mimetypeapplication/vnd.oasis.opendocument.presentation"},

    {"application/epub+zip", 0, "PK\x03\x04", is_epub},
    {"application/zip", 0, "PK\x03\x04"},
    {"application/zip", 0, "PK\x05\x06"},
    {"application/zip", 0, "PK\x07\x08"},
    {"application/x-tar", 257, "ustar"},
    {"application/vnd.rar", 0, "Rar!\x1a\x07"},
    {"application/gzip", 0, "\x1f\x8b\x08"},
    {"application/x-bzip2", 4, "\x31\x41\x59\x26\x53\x59",
     [](auto bytes) { return has_at(bytes, 0, "BZh"); }},
    {"application/x-7z-compressed", 0, "7z\xbc\xaf\x27\x1c"},
    {"application/x-xz", 0, "\3757zXZ\0"sv},
    {"application/pdf", 0, "%PDF"},
    {"application/x-shockwave-flash", 0, "FWS", is_short_flash},
    {"application/x-shockwave-flash", 0, "CWS", is_short_flash},
    {"application/x-shockwave-flash", 0, "ZWS", is_short_flash},
    {"application/rtf", 0, "{\\rtf"},
    {"application/octet-stream", 34, "LP", is_embedded_font},
    {"application/postscript", 0, "%!PS"},
    {"application/vnd.sqlite3", 0, "SQLite format 3\0"sv},
    {"application/x-nintendo-nes-rom", 0, "NES\x1a"},
    {"application/x-google-chrome-extension", 0, "Cr24"},
    {"application/vnd.ms-cab-compressed", 0, "MSCF\0"sv},
    {"application/vnd.debian.binary-package", 0, "!<arch>\ndebian-binary"},
    {"application/x-unix-archive", 0, "!<arch>\n"},
    {"application/x-compress", 0, "\x1f\x9d"},
    {"application/x-compress", 0, "\x1f\xa0"},
    {"application/x-lzip", 0, "LZIP\x01"},
    {"application/x-rpm", 0, "\xed\xab\xee\xdb"},
    {"application/dicom", 128, "DICM"},
    {"application/zstd", 0, "\x28\xb5\x2f\xfd"},
    {kSomeOldOffice, 0, kOldOffice},
    {"application/x-cpio", 0, "\xc7\x71"},
    {"application/x-cpio", 0, "\x71\xc7"},
    {"application/x-cpio", 0, "0707", is_archive_header},

    {"text/html", 0, "", is_html},
    {"text/xml", 0, "", is_xml},
    {"text/x-shellscript", 0, "#!", is_for_a_shell},
};

}  // namespace

std::optional<std::string_view> mime_type_from_signature(std::string_view first_bytes) {
  // Because the search stops at the first fit, narrower rows have to stand before wider ones with
  // the same bytes: CR2 before TIFF, Opus before Ogg, Office and EPUB before plain zip, Debian
  // packages before other ar archives.
  const auto signature = std::ranges::find_if(kSignatures, [&](const Signature& one) {
    return has_at(first_bytes, one.place, one.magic) && (!one.fits || one.fits(first_bytes));
  });
  if (signature == std::end(kSignatures)) return std::nullopt;
  // The view points to a literal in the table and stays valid for as long as the program runs.
  return signature->mime_type;
}

std::optional<std::string_view> mime_type_of_content(const std::filesystem::path& file,
                                                     std::string_view first_bytes) {
  const auto type = mime_type_from_signature(first_bytes);
  // Also returns here when no signature was found, since an empty optional differs from any value.
  // The file is thus opened for the undecided Office format alone.
  if (type != kSomeOldOffice) return type;
  for (const std::string& stream : stream_names(open_regular_file(file))) {
    if (stream == "WordDocument") return "application/msword";
    // Excel's streams are compared without regard to case, the others exactly. The first known
    // name in the list decides.
    if (equal_but_ascii_case(stream, "Workbook") || equal_but_ascii_case(stream, "Book"))
      return "application/vnd.ms-excel";
    if (stream == "PowerPoint Document") return "application/vnd.ms-powerpoint";
  }
  // No stream was known, as in other files that use the same container; they keep the general
  // kind.
  return type;
}

}  // namespace quorva
