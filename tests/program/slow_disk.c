// Makes every look into a folder and every move take a while, as on a slow disk, so that a test can reach the
// program while it works. Loaded into the program with LD_PRELOAD. While a file "crawl" lies in the home
// folder, moves take much longer still.
#define _GNU_SOURCE
#include <dirent.h>
#include <dlfcn.h>
#include <stdio.h>
#include <stdlib.h>
#include <unistd.h>

static int is_crawling(void) {
  char path[4096];
  snprintf(path, sizeof path, "%s/crawl", getenv("HOME"));
  return access(path, F_OK) == 0;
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
  usleep(is_crawling() ? 200000 : 5000);
  return rename_quickly(from_folder, from, to_folder, to, flags);
}
