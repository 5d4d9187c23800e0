// Makes every look into a folder and every move take a while, as on a slow disk, so that a test can reach the
// program while it works. Loaded into the program with LD_PRELOAD.
#define _GNU_SOURCE
#include <dirent.h>
#include <dlfcn.h>
#include <stdio.h>
#include <unistd.h>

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
  usleep(5000);
  return rename_quickly(from_folder, from, to_folder, to, flags);
}
