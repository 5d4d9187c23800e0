// Makes every look into a folder and every move take a while, as on a slow disk, so that a test can reach the
// program while it works. Loaded into the program with LD_PRELOAD. While a file "crawl" lies in the home
// folder, moves take much longer still. While a file "silent" lies there, nobody gets an answer about the folder
// "Share", as when the server of a network share is gone.
#define _GNU_SOURCE
#include <dirent.h>
#include <dlfcn.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/stat.h>
#include <unistd.h>

static int is_at_home(const char* name) {
  char path[4096];
  snprintf(path, sizeof path, "%s/%s", getenv("HOME"), name);
  return access(path, F_OK) == 0;
}

int stat(const char* path, struct stat* facts) {
  static int (*ask)(const char*, struct stat*);
  if (!ask) ask = (int (*)(const char*, struct stat*))dlsym(RTLD_NEXT, "stat");
  const char* name = strrchr(path, '/');
  while (name && strcmp(name, "/Share") == 0 && is_at_home("silent")) usleep(5000);
  return ask(path, facts);
}

struct dirent* readdir(DIR* folder) {
  static struct dirent* (*read_quickly)(DIR*);
  if (!read_quickly) read_quickly = (struct dirent * (*)(DIR*)) dlsym(RTLD_NEXT, "readdir");
  usleep(5000);
  return read_quickly(folder);
}

int renameat2(int from_folder, const char* from, int to_folder, const char* to, unsigned flags) {
  static int (*rename_quickly)(int, const char*, int, const char*, unsigned);
  if (!rename_quickly)
    rename_quickly = (int (*)(int, const char*, int, const char*, unsigned))dlsym(RTLD_NEXT, "renameat2");
  usleep(is_at_home("crawl") ? 200000 : 5000);
  return rename_quickly(from_folder, from, to_folder, to, flags);
}
