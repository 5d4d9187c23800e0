#include "rules/run/special_folders.h"

#include <filesystem>

#include "base/composed.h"
#include "base/error.h"
#include "base/patterns.h"
#include "os/folders.h"
#include "os/user_folders.h"

namespace quorva::rules {
namespace {

// What desktops call them, in many languages: a model writes the word of the person's wish.
struct Named {
  const char* token;
  FixedPattern names;
};
constinit const Named kNamed[] = {
    {"DOCUMENTS",
     FixedPattern("(?i)^(documents?|dokument(e|er|y|umok)?|document(os|i|en|e)|asiakirjat|belgeler|документы|"
                  "документи|έγγραφα|ドキュメント|書類|문서|文档|文件)$")},
    {"PICTURES",
     FixedPattern(
         "(?i)^(pictures|bilder|imágenes|images|immagini|imagens|afbeeldingen|obrazy|obrázky|billeder|"
         "kuvat|képek|poze|resimler|изображения|зображення|εικόνες|ピクチャ|画像|사진|图片|圖片)$")},
    {"MUSIC",
     FixedPattern(
         "(?i)^(music|musi[ck]|música|musique|musica|muziek|muzyka|hudba|musiikki|zenék|muzică|müzik|"
         "музыка|музика|μουσική|ミュージック|音楽|음악|音乐|音樂)$")},
    {"VIDEOS",
     FixedPattern(
         "(?i)^(videos?|vídeos|vidéos|video's|wideo|videa|videor|videoer|videot|videók|videolar|видео|"
         "відео|βίντεο|ビデオ|비디오|视频|影片)$")},
    {"DOWNLOADS",
     FixedPattern(
         "(?i)^(downloads|descargas|téléchargements|scaricati|transferências|pobrane|stažené|hämtningar|"
         "hentet|nedlastinger|lataukset|letöltések|descărcări|İndirilenler|загрузки|завантаження|"
         "λήψεις|ダウンロード|다운로드|下载|下載)$")},
    {"DESKTOP",
     FixedPattern("(?i)^(desktop|schreibtisch|escritorio|bureau|scrivania|área de trabalho|bureaublad|pulpit|"
                  "plocha|skrivbord|skrivebord|työpöytä|asztal|masaüstü|рабочий стол|робочий стіл|"
                  "επιφάνεια εργασίας|デスクトップ|바탕화면|桌面)$")},
};

}  // namespace

std::map<std::string, std::string> special_folders() {
  try {
    return {{"HOME", home_folder()},
            {"DOCUMENTS", user_folder(UserFolder::kDocuments)},
            {"DESKTOP", user_folder(UserFolder::kDesktop)},
            {"DOWNLOADS", user_folder(UserFolder::kDownloads)},
            {"PICTURES", user_folder(UserFolder::kPictures)},
            {"MUSIC", user_folder(UserFolder::kMusic)},
            {"VIDEOS", user_folder(UserFolder::kVideos)}};
  } catch (const Error&) {  // There is no home folder. An action that needs one says so.
    return {};
  }
}

std::string with_special_folder(const std::string& destination) {
  const auto folders = special_folders();
  const auto home = folders.find("HOME");
  if (home == folders.end()) return destination;
  for (const std::string& start : {std::string("~/"), std::string("{HOME}/"), home->second + "/"}) {
    if (!destination.starts_with(start)) continue;
    const size_t end = std::min(destination.find('/', start.size()), destination.size());
    const std::string name = destination.substr(start.size(), end - start.size());
    std::error_code unknown;  // Then nobody can put files there, either.
    if (std::filesystem::exists(home->second + "/" + name, unknown)) return destination;
    for (const auto& [token, names] : kNamed)
      if (names->matches(composed(name)) && folders.at(token) != home->second)
        return std::string("{").append(token).append("}").append(destination, end);
  }
  return destination;
}

}  // namespace quorva::rules
