// Makes every look into a folder take a while, as on a slow disk, so that a test can reach the program while
// it works. Loaded into the program with LD_PRELOAD.
#define _GNU_SOURCE
#include <dirent.h>
#include <dlfcn.h>
#include <unistd.h>

struct dirent* readdir(DIR* folder) {
  static struct dirent* (*read_quickly)(DIR*);
  if (!read_quickly) read_quickly = (struct dirent * (*)(DIR*)) dlsym(RTLD_NEXT, "readdir");
  usleep(5000);
  return read_quickly(folder);
}
