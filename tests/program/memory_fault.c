// Loaded into the program: one of its threads writes to address 0 as soon as there is a file "fault" in the
// home folder. Programs that it starts are left alone.
#define _GNU_SOURCE
#include <errno.h>
#include <pthread.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <unistd.h>

static void* write_to_nowhere(void* unused) {
  char file[4096];
  snprintf(file, sizeof file, "%s/fault", getenv("HOME"));
  while (access(file, F_OK) != 0) usleep(10000);
  *(volatile int*)unused = 1;
  return NULL;
}

__attribute__((constructor)) static void wait_for_the_file(void) {
  const char* const name = program_invocation_short_name;
  pthread_t thread;
  if (strcmp(name, "quorva") == 0 || strcmp(name, "quorva-host") == 0)
    pthread_create(&thread, NULL, write_to_nowhere, NULL);
}
