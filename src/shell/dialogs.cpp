/*
 * Builds the GTK dialogs and returns while they are still open. The outcome comes later, in a
 * "response" handler that calls the caller's function and then destroys the dialog. Choosing
 * folders has a dialog of its own, while files go through the native chooser. The question before
 * quitting is the one dialog that is kept in a static pointer, which its timer shares. GTK wants
 * all of this on the thread that draws.
 */
#include "shell/dialogs.h"

#include <algorithm>
#include <utility>

#include "app/native_phrases.h"
#include "files/move/running_operations.h"
#include "shell/signal.h"

namespace quorva {
namespace {

using PathsAnswer = std::function<void(std::vector<std::string>)>;

constexpr guint kLookForEnd = 200;  // Milliseconds.
constexpr int kDialogWidth = 780;
constexpr int kDialogHeight = 520;

// What the handler needs when a button is pressed. The chooser sits inside the dialog and goes
// with it, so its paths have to be read before the dialog is destroyed.
struct FolderQuestion {
  GtkFileChooser* chooser;
  PathsAnswer answer;
};

std::vector<std::string> chosen_paths(GtkFileChooser* chooser) {
  std::vector<std::string> paths;
  // The list and its strings belong to us: they are copied first, then freed together. GTK leaves
  // out choices that have no local file name.
  GSList* names = gtk_file_chooser_get_filenames(chooser);
  for (GSList* name = names; name; name = name->next) paths.emplace_back(static_cast<char*>(name->data));
  g_slist_free_full(names, g_free);
  return paths;
}

// Comes without buttons, since callers add their own. The text is passed through "%s", so a "%" in
// it, as in a file name, is not taken for a format.
GtkWidget* make_dialog(GtkMessageType type, const std::string& text, GtkWindow* beside = nullptr) {
  GtkWidget* dialog =
      gtk_message_dialog_new(beside, GtkDialogFlags{}, type, GTK_BUTTONS_NONE, "%s", text.c_str());
  gtk_window_set_title(GTK_WINDOW(dialog), "Quorva");
  return dialog;
}

void add_button(GtkWidget* dialog, const std::string& text, GtkResponseType response) {
  gtk_dialog_add_button(GTK_DIALOG(dialog), text.c_str(), response);
}

void prepare(GtkFileChooser* chooser, const DialogRequest& request) {
  gtk_file_chooser_set_select_multiple(chooser, request.several);
  if (!request.start_folder.empty())
    gtk_file_chooser_set_current_folder(chooser, request.start_folder.c_str());
}

// GTK's own dialog makes each folder that is typed into it. It opens by itself while people type into the
// chat, so this one takes only what is there.
void open_folder_dialog(GtkWindow* beside, const Language& language, const DialogRequest& request,
                        PathsAnswer answer) {
  GtkWidget* dialog = gtk_dialog_new();
  gtk_window_set_title(GTK_WINDOW(dialog), language.say(request.title).c_str());
  gtk_window_set_transient_for(GTK_WINDOW(dialog), beside);
  gtk_window_set_default_size(GTK_WINDOW(dialog), kDialogWidth, kDialogHeight);
  add_button(dialog, language.say(kCancel), GTK_RESPONSE_CANCEL);
  add_button(dialog, language.say(kOpen), GTK_RESPONSE_ACCEPT);
  gtk_dialog_set_default_response(GTK_DIALOG(dialog), GTK_RESPONSE_ACCEPT);

  GtkWidget* chooser = gtk_file_chooser_widget_new(GTK_FILE_CHOOSER_ACTION_SELECT_FOLDER);
  prepare(GTK_FILE_CHOOSER(chooser), request);
  gtk_box_pack_start(GTK_BOX(gtk_dialog_get_content_area(GTK_DIALOG(dialog))), chooser, TRUE, TRUE, 0);
  connect_with(dialog, "response", G_CALLBACK(+[](GtkWidget* dialog, int response, FolderQuestion* question) {
                 std::vector<std::string> paths;
                 if (response == GTK_RESPONSE_ACCEPT) paths = chosen_paths(question->chooser);
                 const auto is_folder = [](const std::string& path) {
                   return g_file_test(path.c_str(), G_FILE_TEST_IS_DIR) != FALSE;
                 };
                 // all_of is true for an empty list, so emptiness is tested by itself. One missing
                 // folder among several refuses the whole choice.
                 const bool is_there = !paths.empty() && std::ranges::all_of(paths, is_folder);
                 // Rings and leaves the dialog open without calling the answer, so the person can
                 // choose again. Cancelling isn't held back by this and goes on with no paths.
                 if (response == GTK_RESPONSE_ACCEPT && !is_there) return gtk_widget_error_bell(dialog);
                 question->answer(std::move(paths));
                 gtk_widget_destroy(dialog);
               }),
               FolderQuestion{GTK_FILE_CHOOSER(chooser), std::move(answer)});
  gtk_widget_show_all(dialog);
  gtk_window_present(GTK_WINDOW(dialog));
}

}  // namespace

void open_file_dialog(GtkWindow* beside, const Language& language, const DialogRequest& request,
                      PathsAnswer answer) {
  if (request.kind == DialogRequest::Kind::kOpenFolder)
    return open_folder_dialog(beside, language, request, std::move(answer));
  // Unlike a widget, a native dialog belongs to whoever made it. That reference is held until the
  // response comes, and the handler gives it up.
  GtkFileChooserNative* dialog =
      gtk_file_chooser_native_new(language.say(request.title).c_str(), beside, GTK_FILE_CHOOSER_ACTION_OPEN,
                                  language.say(kOpen).c_str(), language.say(kCancel).c_str());
  prepare(GTK_FILE_CHOOSER(dialog), request);
  connect_with(dialog, "response",
               G_CALLBACK(+[](GtkNativeDialog* dialog, int response, PathsAnswer* answer) {
                 std::vector<std::string> paths;
                 // Cancelling or closing answers with an empty list, so the caller hears of it
                 // either way.
                 if (response == GTK_RESPONSE_ACCEPT) paths = chosen_paths(GTK_FILE_CHOOSER(dialog));
                 (*answer)(std::move(paths));
                 gtk_native_dialog_destroy(dialog);
                 g_object_unref(dialog);
               }),
               std::move(answer));
  gtk_native_dialog_show(GTK_NATIVE_DIALOG(dialog));
}

void open_message(const Language& language, const Sentence& text, std::function<void()> read) {
  GtkWidget* dialog = make_dialog(GTK_MESSAGE_ERROR, language.say(text));
  add_button(dialog, language.say(kClose), GTK_RESPONSE_CLOSE);
  // The kind of response is not looked at: the button and closing the window both count as read.
  connect_with(dialog, "response", G_CALLBACK(+[](GtkWidget* dialog, int, std::function<void()>* read) {
                 (*read)();
                 gtk_widget_destroy(dialog);
               }),
               std::move(read));
  gtk_window_present(GTK_WINDOW(dialog));
}

void open_question(const Language& language, const Sentence& text, const Sentence& offer,
                   std::function<void(bool)> answer) {
  GtkWidget* dialog = make_dialog(GTK_MESSAGE_WARNING, language.say(text));
  add_button(dialog, language.say(kQuit), GTK_RESPONSE_CANCEL);
  add_button(dialog, language.say(offer), GTK_RESPONSE_ACCEPT);
  // Enter falls on the button to quit, so the offer is taken only by choosing it. Closing the
  // window brings a response other than ACCEPT and so answers false, just like that button.
  gtk_dialog_set_default_response(GTK_DIALOG(dialog), GTK_RESPONSE_CANCEL);
  connect_with(dialog, "response",
               G_CALLBACK(+[](GtkWidget* dialog, int response, std::function<void(bool)>* answer) {
                 (*answer)(response == GTK_RESPONSE_ACCEPT);
                 gtk_widget_destroy(dialog);
               }),
               std::move(answer));
  gtk_window_present(GTK_WINDOW(dialog));
}

void ask_before_quitting(GtkWindow* beside, const Language& language, std::function<void()> quit) {
  static GtkWidget* question = nullptr;  // Null again when it is destroyed.
  // The `quit` of this later call is dropped; the standing question keeps the one it was opened
  // with.
  if (question) return gtk_window_present(GTK_WINDOW(question));
  question = make_dialog(GTK_MESSAGE_WARNING, language.say(kFilesMove), beside);
  // Sets the pointer back to null however the dialog goes, by an answer or by the timer. Without
  // it the next call would raise a destroyed window.
  g_signal_connect(question, "destroy", G_CALLBACK(gtk_widget_destroyed), &question);
  gtk_message_dialog_format_secondary_text(GTK_MESSAGE_DIALOG(question), "%s",
                                           language.say(kQuitMeans).c_str());
  add_button(question, language.say(kQuitAnyway), GTK_RESPONSE_ACCEPT);
  add_button(question, language.say(kKeepWorking), GTK_RESPONSE_CANCEL);
  gtk_dialog_set_default_response(GTK_DIALOG(question), GTK_RESPONSE_CANCEL);
  // Enter goes to a focused button before the default one, so the focus is put on the harmless
  // choice as well.
  gtk_widget_grab_focus(gtk_dialog_get_widget_for_response(GTK_DIALOG(question), GTK_RESPONSE_CANCEL));
  connect_with(question, "response",
               G_CALLBACK(+[](GtkWidget* dialog, int answer, std::function<void()>* quit) {
                 if (answer == GTK_RESPONSE_ACCEPT) (*quit)();
                 gtk_widget_destroy(dialog);
               }),
               std::move(quit));
  // Captures nothing, as a GLib callback must be a plain function; it reaches the question because
  // that is static.
  auto close_at_end = [](gpointer) -> gboolean {
    if (question && are_files_moving()) return G_SOURCE_CONTINUE;
    // Destroying sends no response, so the end of the moves closes the question without quitting.
    // If files finish 450 ms after it opened, the look at about 600 ms closes it. If the person
    // has answered before, the pointer is null and the timer just stops.
    if (question) gtk_widget_destroy(question);
    return G_SOURCE_REMOVE;
  };
  g_timeout_add(kLookForEnd, close_at_end, nullptr);
  gtk_window_present(GTK_WINDOW(question));
}

}  // namespace quorva
