// What the program says outside of its pages: by its tray, its windows' titles, its dialogs and its menu
// entry.
#pragma once

#include "base/phrase.h"

namespace quorva {

inline constexpr Phrase kMenuComment{"program.comment", "Puts your files in order"};
inline constexpr Phrase kShowQuorva{"tray.show", "Show Quorva"};
inline constexpr Phrase kQuitQuorva{"tray.quit", "Quit Quorva"};
inline constexpr Phrase kSearchWindow{"window.search", "Quorva Search"};
inline constexpr Phrase kInfoWindow{"window.info", "Quorva Info"};

inline constexpr Phrase kGoesOn{"window.goes_on", "Quorva goes on working"};
inline constexpr Phrase kIsHidden{"window.hidden",
                                  "Only its window is hidden. Your desktop's menu opens it again, and Ctrl+Q "
                                  "quits Quorva there."};

inline constexpr Phrase kChooseFolder{"dialog.choose_folder", "Choose a folder"};
inline constexpr Phrase kOpen{"dialog.open", "Open"};
inline constexpr Phrase kCancel{"dialog.cancel", "Cancel"};
inline constexpr Phrase kClose{"dialog.close", "Close"};

inline constexpr Phrase kFilesMove{"quit.files_move", "Quorva is still moving files"};
inline constexpr Phrase kQuitMeans{"quit.means",
                                   "If you quit now, some files will have moved and others not. Nothing will "
                                   "be lost, and Activity shows what has moved."};
inline constexpr Phrase kQuitAnyway{"quit.anyway", "Quit anyway"};
inline constexpr Phrase kKeepWorking{"quit.keep_working", "Keep working"};
inline constexpr Phrase kQuit{"quit.quit", "Quit"};

inline constexpr Phrase kNoScreen{"start.no_screen", "Quorva needs a desktop to show its windows on."};

inline constexpr Phrase kNativePhrases[] = {
    kMenuComment, kShowQuorva,   kQuitQuorva,  kSearchWindow, kInfoWindow, kGoesOn,
    kIsHidden,    kChooseFolder, kOpen,        kCancel,       kClose,      kFilesMove,
    kQuitMeans,   kQuitAnyway,   kKeepWorking, kQuit,         kNoScreen,
};

}  // namespace quorva
