/*
 * Translates between files, kinds and folder names: a file's extension gives its kind, a folder's
 * name gives the kind it is probably meant for, and a language gives the names for new folders.
 * The tables are the only source. Two maps are built from them on first use and kept from then on.
 * Lookups go by the whole word in lower case, so a new extension or name needs just an entry in a
 * table.
 */
#include "sort/prepare/file_kinds.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstdlib>
#include <map>
#include <string>
#include <vector>

#include "base/patterns.h"
#include "base/text.h"
#include "files/paths/file_names.h"

namespace quorva::without_model {
namespace {

using enum FileKind;

// One kind with its words, separated by single spaces and in lower case, since add_each() enters
// them as they are while the lookups lower-case what they search for.
struct WordsOfKind {
  FileKind kind;
  std::string_view words;
};
// Extensions stand without a dot. Adjacent string literals are joined with nothing between them,
// so at each line break one side needs a space, or two extensions melt into one. An extension that
// could mean several things gets one kind: "ts" counts as code, not as video.
constexpr WordsOfKind kExtensions[] = {
    {kDocuments,
     "doc docm docx dot dotx eml fodt gdoc htm html hwp hwpx markdown mbox md mht mhtml msg odt one org"
     " ott oxps pages pdf pkpass ps rst rtf tex text txt vsd vsdx wpd wps xhtml xps"},
    {kSpreadsheets, "csv fods gsheet numbers ods ots tsv xls xlsb xlsm xlsx xltx"},
    {kPresentations, "fodp gslides odp otp potx pps ppsx ppt pptm pptx"},
    {kImages,
     "ai arw avif bmp cr2 cr3 dng drawio eps fig gdraw gif heic heif ico jfif jpe jpeg jpg jxl kra nef "
     "odg orf png psd raf raw rw2 sketch svg svgz tga tif tiff webp xcf xmp"},
    {kVideos, "3gp ass avi flv m2ts m4v mkv mov mp4 mpeg mpg mts ogv srt ssa vob vtt webm wmv"},
    {kMusic,
     "aac aif aiff alac amr ape cue flac lrc m3u m3u8 m4a m4b mid midi mp3 oga ogg opus pls wav "
     "wma"},
    {kArchives,
     "7z bz2 cab cpio gz img iso lz lz4 lzma ova qcow2 rar tar tbz2 tgz txz vdi vmdk xz z zip zst"},
    {kPrograms,
     "apk app appimage bat bin cmd crx deb desktop dmg exe flatpak flatpakref jar msi msix pkg rpm"
     " run sh snap vsix whl xapk xpi"},
    {kBooks, "acsm azw azw3 cbr cbz djvu epub fb2 mobi"},
    {kFonts, "eot otf pfb ttc ttf woff woff2"},
    {kCode,
     "c cc cpp cs css diff go h hpp ino ipynb java js jsx kt lua mjs patch php pl ps1 py r rb rs "
     "scss sql svelte swift ts tsx vue"},
    {kData,
     "bib cer cfg conf crt dat db der fit geojson gpx h5 har ini json jsonl kdbx kml kmz log ndjson npy "
     "ofx opml ovpn p12 parquet pcap pem pfx qfx qif ris sav sqlite sqlite3 tcx toml torrent xml yaml yml"},
    {kCalendars, "ical ics vcs"},
    {kContacts, "ldif vcard vcf"},
    {kModels, "3mf blend dwg dxf fbx gcode glb gltf obj scad step stl stp"},
};

// How desktops and phones begin the names of screenshots, in the languages of the tables below.
constinit const FixedPattern kScreenshotName(
    R"((?i)^(?:screen[ _-]?shot|bildschirmfoto|captura (?:de pantalla|desde)|capture d.écran|(?:屏幕|螢幕)?(?:截图|截屏|截圖|擷取)|스크린샷))");

// What people call such folders beside the names in the tables below.
constexpr WordsOfKind kMoreNames[] = {
    {kDocuments, "docs pdf pdfs texts"},
    {kSpreadsheets, "excel sheets"},
    {kPresentations, "powerpoint"},
    {kImages, "photo photographs picture pics image"},
    {kVideos, "movies video clips"},
    {kMusic, "songs mp3 sounds musiques"},
    {kArchives, "zip zips compressed"},
    {kPrograms, "apps applications installers"},
    {kBooks, "books ebooks"},
    {kCode, "scripts src"},
    {kOther, "others misc junk uncategorized unsorted"},
};

// The pairs go by position: the first belongs to FileKind(0), the next to FileKind(1), and so on.
// A new kind therefore needs a pair at the same place in every language, and reordering the enum
// means reordering all rows. The first name of a pair is the usual one, the second another that
// people use. The English row has to stay first, because folder_words() falls back on it.
const FolderWords kWords[] = {
    {"English",
     {{{"Documents", "Papers"},
       {"Spreadsheets", "Tables"},
       {"Presentations", "Slides"},
       {"Images", "Pictures"},
       {"Videos", "Films"},
       {"Music", "Audio"},
       {"Archives", "Compressed files"},
       {"Programs", "Software"},
       {"Screenshots", "Screen captures"},
       {"E-books", "Books"},
       {"Fonts", "Typefaces"},
       {"Code", "Source code"},
       {"Data", "Data files"},
       {"Calendars", "Appointments"},
       {"Contacts", "Address cards"},
       {"3D models", "3D files"},
       {"Other", "Miscellaneous"}}},
     "Undated"},
    {"German",
     {{{"Dokumente", "Schriftstücke"},
       {"Tabellen", "Tabellendokumente"},
       {"Präsentationen", "Folien"},
       {"Bilder", "Fotos"},
       {"Videos", "Filme"},
       {"Musik", "Audio"},
       {"Gepackte Dateien", "Archivdateien"},
       {"Programme", "Software"},
       {"Bildschirmfotos", "Screenshots"},
       {"E-Books", "Bücher"},
       {"Schriftarten", "Schriften"},
       {"Quelltexte", "Code"},
       {"Daten", "Datensätze"},
       {"Kalender", "Termine"},
       {"Kontakte", "Adressen"},
       {"3D-Modelle", "3D-Dateien"},
       {"Sonstiges", "Verschiedenes"}}},
     "Ohne Datum"},
    {"Spanish",
     {{{"Documentos", "Textos"},
       {"Hojas de cálculo", "Tablas"},
       {"Presentaciones", "Diapositivas"},
       {"Imágenes", "Fotos"},
       {"Vídeos", "Películas"},
       {"Música", "Audio"},
       {"Archivos comprimidos", "Ficheros comprimidos"},
       {"Programas", "Software"},
       {"Capturas de pantalla", "Capturas"},
       {"Libros electrónicos", "Libros"},
       {"Tipografías", "Fuentes"},
       {"Código", "Código fuente"},
       {"Datos", "Archivos de datos"},
       {"Calendarios", "Citas"},
       {"Contactos", "Tarjetas de contacto"},
       {"Modelos 3D", "Archivos 3D"},
       {"Otros", "Varios"}}},
     "Sin fecha"},
    {"French",
     {{{"Documents", "Textes"},
       {"Feuilles de calcul", "Tableaux"},
       {"Présentations", "Diaporamas"},
       {"Images", "Photos"},
       {"Vidéos", "Films"},
       {"Musique", "Audio"},
       {"Archives", "Fichiers compressés"},
       {"Programmes", "Logiciels"},
       {"Captures d’écran", "Captures"},
       {"Livres numériques", "Livres"},
       {"Polices", "Polices de caractères"},
       {"Code", "Code source"},
       {"Données", "Fichiers de données"},
       {"Agendas", "Calendriers"},
       {"Contacts", "Cartes de visite"},
       {"Modèles 3D", "Fichiers 3D"},
       {"Autres", "Divers"}}},
     "Sans date"},
    {"Chinese",
     {{{"文档", "文稿"},
       {"电子表格", "表格"},
       {"演示文稿", "幻灯片"},
       {"图片", "照片"},
       {"视频", "录像"},
       {"音乐", "音频"},
       {"压缩包", "压缩文件"},
       {"程序", "软件"},
       {"截图", "屏幕截图"},
       {"电子书", "图书"},
       {"字体", "字库"},
       {"代码", "源代码"},
       {"数据", "数据文件"},
       {"日历", "日程"},
       {"联系人", "通讯录"},
       {"3D 模型", "3D 文件"},
       {"其他", "杂项"}}},
     "无日期"},
    {"Chinese (Traditional)",
     {{{"文件", "文書"},
       {"試算表", "表單"},
       {"簡報", "投影片"},
       {"圖片", "相片"},
       {"影片", "錄影"},
       {"音樂", "音訊"},
       {"壓縮檔", "壓縮檔案"},
       {"程式", "軟體"},
       {"螢幕截圖", "截圖"},
       {"電子書", "書籍"},
       {"字型", "字體"},
       {"程式碼", "原始碼"},
       {"資料", "資料檔"},
       {"行事曆", "行程"},
       {"聯絡人", "通訊錄"},
       {"3D 模型", "3D 檔案"},
       {"其他", "雜項"}}},
     "無日期"},
    {"Korean",
     {{{"문서", "서류"},
       {"스프레드시트", "표"},
       {"프레젠테이션", "슬라이드"},
       {"이미지", "사진"},
       {"동영상", "비디오"},
       {"음악", "오디오"},
       {"압축 파일", "압축 폴더"},
       {"프로그램", "소프트웨어"},
       {"스크린샷", "화면 캡처"},
       {"전자책", "책"},
       {"글꼴", "폰트"},
       {"코드", "소스 코드"},
       {"데이터", "데이터 파일"},
       {"캘린더", "일정"},
       {"연락처", "주소록"},
       {"3D 모델", "3D 파일"},
       {"기타", "그 밖의 파일"}}},
     "날짜 없음"},
};

using Kinds = std::map<std::string, FileKind, std::less<>>;

// Without a page only one Chinese is known. The system tells which one is read here.
bool is_traditional_chinese_read() {
  // Null when LANG isn't set, which then counts as Simplified. Only the beginning is compared, so
  // that "zh_TW.UTF-8" fits as well.
  const char* const system = std::getenv("LANG");
  return system &&
         (std::string_view(system).starts_with("zh_TW") || std::string_view(system).starts_with("zh_HK"));
}

void add_each(Kinds& kinds, const WordsOfKind& row) {
  // emplace() leaves an existing entry alone, so when a word appears twice, the one entered first
  // counts.
  for (const std::string_view word : split(row.words, ' ')) kinds.emplace(word, row.kind);
}

}  // namespace

// Expects a bare file name, not a path, since the screenshot pattern is tied to the beginning.
FileKind kind_of_file(std::string_view name) {
  static const Kinds kinds = [] {
    Kinds kinds;
    for (const WordsOfKind& row : kExtensions) add_each(kinds, row);
    return kinds;
  }();
  // Lower-cased to fit the table: "IMG_1.JPG" is looked up as "jpg".
  const auto kind = kinds.find(to_lower(name_extension(name)));
  if (kind == kinds.end()) return kOther;
  // Only an image can be a screenshot: "Screenshot 1.png" becomes kScreenshots, while "screenshot
  // notes.txt" stays with the documents.
  return kind->second == kImages && kScreenshotName->matches(name) ? kScreenshots : kind->second;
}

// Screenshots are images too, and books are documents. The other kinds answer themselves, so
// applying this twice changes nothing more.
FileKind broader_kind(FileKind kind) {
  if (kind == kScreenshots) return kImages;
  return kind == kBooks ? kDocuments : kind;
}

// Knows the names in all languages of the tables at once, whatever language the person uses: "
// Fotos " is trimmed and lower-cased to "fotos" and gives kImages. The whole name has to fit, so
// "My pictures" gives nothing.
std::optional<FileKind> kind_meant_by(std::string_view folder_name) {
  static const Kinds kinds = [] {
    Kinds kinds;
    for (const FolderWords& words : kWords) {
      for (size_t kind = 0; kind < kFileKinds; ++kind) {
        // The position in the row is turned into the kind here, which is why the order of the
        // pairs has to follow the enum.
        kinds.emplace(to_lower(words.kinds[kind].usual), FileKind(kind));
        kinds.emplace(to_lower(words.kinds[kind].other), FileKind(kind));
      }
    }
    // Entered after the languages, so these extra names fill gaps but can't change what a table
    // says.
    for (const WordsOfKind& row : kMoreNames) add_each(kinds, row);
    return kinds;
  }();
  const auto kind = kinds.find(to_lower(trim(folder_name)));
  return kind == kinds.end() ? std::nullopt : std::optional(kind->second);
}

// Finer than a kind: "PDFs" becomes "pdfs", which is "pdf" with an s, and the answer is "pdf",
// where kind_meant_by() only says documents. The view returned points to a literal, so it outlives
// folder_name. Empty when the name means none of the three types.
std::string_view type_meant_by(std::string_view folder_name) {
  const std::string name = to_lower(trim(folder_name));
  for (const std::string_view type : {"pdf", "mp3", "zip"}) {
    if (name == type || name == fmt::format("{}s", type)) return type;
  }
  return "";
}

// The reference leads into the static table and stays good for as long as the program runs.
const FolderWords& folder_words(std::string_view language) {
  // "Chinese" alone doesn't tell the script, so the system's locale decides. "Chinese
  // (Traditional)" given by the caller is found without this.
  if (language == "Chinese" && is_traditional_chinese_read()) language = "Chinese (Traditional)";
  const auto words = std::ranges::find(kWords, language, &FolderWords::language);
  // An unknown or empty language gets the English names instead of an error.
  return words == std::end(kWords) ? kWords[0] : *words;
}

}  // namespace quorva::without_model
