// Another program, with GTK 3 dialogs. It is told on standard input which to show, and tells what happens.
//
//   ask_for_file FOLDER
//   open TITLE | save TITLE | question TITLE | close     →     shown | typed TEXT | chosen PATH | closed
#include <gtk/gtk.h>

#include <cstdio>
#include <string>

namespace {

const char* folder = nullptr;
GtkWidget* dialog = nullptr;

void tell(const std::string& line) {
  std::puts(line.c_str());
  std::fflush(stdout);
}

void answered(GtkDialog*, int response) {
  if (response == GTK_RESPONSE_ACCEPT && GTK_IS_FILE_CHOOSER(dialog)) {
    g_autofree char* path = gtk_file_chooser_get_filename(GTK_FILE_CHOOSER(dialog));
    tell(std::string("chosen ") + path);
  }
  gtk_widget_destroy(dialog);
  tell("closed");
}

GtkWidget* make_question(const char* title) {
  GtkWidget* question = gtk_dialog_new_with_buttons(title, nullptr, {}, "OK", GTK_RESPONSE_ACCEPT, nullptr);
  GtkWidget* box = gtk_entry_new();
  gtk_container_add(GTK_CONTAINER(gtk_dialog_get_content_area(GTK_DIALOG(question))), box);
  gtk_widget_show(box);
  return question;
}

GtkWidget* make_chooser(GtkFileChooserAction action, const char* title) {
  GtkWidget* chooser = gtk_file_chooser_dialog_new(title, nullptr, action, "Cancel", GTK_RESPONSE_CANCEL,
                                                   "OK", GTK_RESPONSE_ACCEPT, nullptr);
  gtk_file_chooser_set_current_folder(GTK_FILE_CHOOSER(chooser), folder);
  return chooser;
}

void obey(const std::string& line) {
  if (line == "close") return gtk_dialog_response(GTK_DIALOG(dialog), GTK_RESPONSE_CANCEL);
  const std::string title = line.substr(line.find(' ') + 1);
  const auto action = line.starts_with("save") ? GTK_FILE_CHOOSER_ACTION_SAVE : GTK_FILE_CHOOSER_ACTION_OPEN;
  dialog = line.starts_with("question") ? make_question(title.c_str()) : make_chooser(action, title.c_str());
  g_signal_connect(dialog, "response", G_CALLBACK(answered), nullptr);
  gtk_widget_show(dialog);
  tell("shown");
}

gboolean read_order(GIOChannel* input, GIOCondition, gpointer) {
  g_autofree char* line = nullptr;
  if (g_io_channel_read_line(input, &line, nullptr, nullptr, nullptr) != G_IO_STATUS_NORMAL) _exit(0);
  obey(g_strchomp(line));
  return true;
}

gboolean tell_text(GSignalInvocationHint*, guint, const GValue* arguments, gpointer) {
  const std::string text = gtk_entry_get_text(GTK_ENTRY(g_value_get_object(arguments)));
  if (!text.empty()) tell("typed " + text);
  return true;
}

}  // namespace

int main(int count, char** words) {
  gtk_init(&count, &words);
  folder = words[1];
  g_type_class_ref(GTK_TYPE_ENTRY);
  g_signal_add_emission_hook(g_signal_lookup("changed", GTK_TYPE_EDITABLE), 0, tell_text, nullptr, nullptr);
  g_io_add_watch(g_io_channel_unix_new(0), GIOCondition(G_IO_IN | G_IO_HUP), read_order, nullptr);
  gtk_main();
}
