/*
 * The program at the beginning of the AppImage. The application's files follow it as a squashfs image. This program
 * mounts them, or unpacks them if mounting fails, and then replaces itself by AppRun. A second process serves the
 * files, and removes them when the first one has ended.
 *
 * Built by scripts/package/linux.mjs with squashfuse, libfuse and zstd.
 */
#define _GNU_SOURCE
#include <elf.h>
#include <fcntl.h>
#include <ftw.h>
#include <limits.h>
#include <signal.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/prctl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <squashfuse/ll.h>
#include <squashfuse/traverse.h>

/* The image only uses zstd, so the other compression libraries aren't linked. */
#define NOT_LINKED(name) int name(void) { return -1; }
NOT_LINKED(lzo1x_decompress_safe)
NOT_LINKED(lzma_stream_buffer_decode)
NOT_LINKED(LZ4_decompress_safe)
NOT_LINKED(uncompress)

static struct fuse_session *session;
static volatile sig_atomic_t is_over;

static void end(int signal) {
  (void)signal;
  is_over = 1;
  if (session) fuse_session_exit(session);
  alarm(1); /* interrupts a call that has begun to wait only after this signal */
}

/* The size of this program, behind which the image begins: its section table comes last. */
static size_t program_size(const char *path) {
  Elf64_Ehdr header;
  int file = open(path, O_RDONLY | O_CLOEXEC);
  ssize_t length = read(file, &header, sizeof header);
  close(file);
  return length == sizeof header ? header.e_shoff + (size_t)header.e_shentsize * header.e_shnum : 0;
}

/* Returns when the files are unmounted again; false if they can't be mounted. */
static bool mount_until_over(const char *image, size_t offset, const char *folder, int ready) {
  struct fuse_lowlevel_ops operations = {
      .getattr = sqfs_ll_op_getattr,     .opendir = sqfs_ll_op_opendir, .releasedir = sqfs_ll_op_releasedir,
      .readdir = sqfs_ll_op_readdir,     .lookup = sqfs_ll_op_lookup,   .open = sqfs_ll_op_open,
      .create = sqfs_ll_op_create,       .release = sqfs_ll_op_release, .read = sqfs_ll_op_read,
      .readlink = sqfs_ll_op_readlink,   .forget = sqfs_ll_op_forget,   .statfs = stfs_ll_op_statfs,
      .listxattr = sqfs_ll_op_listxattr, .getxattr = sqfs_ll_op_getxattr,
  };
  char *words[] = {"the-lorewick", "-oro,nodev,nosuid,fsname=the-lorewick,subtype=squashfuse"};
  struct fuse_args arguments = FUSE_ARGS_INIT(2, words);
  sqfs_ll_chan channel;
  sqfs_ll *files = sqfs_ll_open(image, offset);
  if (!files || sqfs_ll_mount(&channel, folder, &arguments, &operations, sizeof operations, files) != SQFS_OK)
    return false;
  session = channel.session;
  if (!is_over && write(ready, "", 1) == 1) fuse_session_loop(session);
  sqfs_ll_unmount(&channel, folder);
  return true;
}

static bool unpack_file(sqfs *image, sqfs_inode *inode, const char *path) {
  static char buffer[1 << 18];
  int file = open(path, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, inode->base.mode & 0777);
  bool is_whole = file >= 0;
  for (sqfs_off_t at = 0; is_whole && (uint64_t)at < inode->xtra.reg.file_size;) {
    sqfs_off_t size = sizeof buffer;
    is_whole = sqfs_read_range(image, inode, at, &size, buffer) == SQFS_OK && size > 0 && write(file, buffer, size) == size;
    at += size;
  }
  if (file >= 0 && close(file) != 0) is_whole = false;
  return is_whole;
}

/* Unpacks the image into the working folder. */
static bool unpack(const char *path, size_t offset) {
  sqfs image;
  sqfs_traverse entries;
  sqfs_err error = SQFS_OK;
  bool is_whole = sqfs_open_image(&image, path, offset) == SQFS_OK &&
                  sqfs_traverse_open(&entries, &image, sqfs_inode_root(&image)) == SQFS_OK;
  while (is_whole && !is_over && sqfs_traverse_next(&entries, &error)) {
    char link[PATH_MAX];
    size_t length = sizeof link;
    sqfs_inode inode;
    if (entries.dir_end) continue;
    if (sqfs_inode_get(&image, &inode, sqfs_dentry_inode(&entries.entry)) != SQFS_OK) is_whole = false;
    else if (S_ISDIR(inode.base.mode)) is_whole = mkdir(entries.path, 0700) == 0;
    else if (S_ISREG(inode.base.mode)) is_whole = unpack_file(&image, &inode, entries.path);
    else is_whole = sqfs_readlink(&image, &inode, link, &length) == SQFS_OK && symlink(link, entries.path) == 0;
  }
  return is_whole && !is_over && error == SQFS_OK;
}

static int remove_entry(const char *path, const struct stat *status, int kind, struct FTW *place) {
  (void)status, (void)kind, (void)place;
  return remove(path);
}

/*
 * Serves the files until the application has ended, for which the system sends SIGALRM. Other signals are ignored: at a
 * logout every process gets SIGTERM, but the application still needs its files to save. Its own session protects this
 * process from Ctrl+C.
 */
static void keep_files(pid_t application, const char *image, size_t offset, const char *folder, int ready) {
  const struct sigaction action = {.sa_handler = end};
  sigaction(SIGALRM, &action, NULL);
  prctl(PR_SET_PDEATHSIG, SIGALRM);
  signal(SIGTERM, SIG_IGN);
  signal(SIGHUP, SIG_IGN);
  if (getppid() != application) is_over = 1;
  setsid();
  for (int file = 0; file < 3; file++) dup2(open("/dev/null", O_RDWR | O_CLOEXEC), file);
  if (!mount_until_over(image, offset, folder, ready) && chdir(folder) == 0 && unpack(image, offset) &&
      write(ready, "", 1) == 1)
    while (!is_over) pause();
  if (chdir("/") != 0) _exit(1);
  nftw(folder, remove_entry, 16, FTW_DEPTH | FTW_PHYS);
  _exit(0);
}

int main(int count, char **words) {
  char image[PATH_MAX] = "", folder[PATH_MAX], program[PATH_MAX + 8], answer;
  int ready[2];
  const char *temporary = getenv("TMPDIR");
  (void)count;
  if (readlink("/proc/self/exe", image, sizeof image - 1) < 0 || pipe2(ready, O_CLOEXEC) != 0) return 127;
  snprintf(folder, sizeof folder, "%s/.mount_the-lorewick-XXXXXX", temporary && *temporary ? temporary : "/tmp");
  if (!mkdtemp(folder)) {
    fprintf(stderr, "The Lorewick found no room for its files in %s.\n", folder);
    return 127;
  }
  pid_t application = getpid();
  if (fork() == 0) {
    close(ready[0]);
    keep_files(application, image, program_size(image), folder, ready[1]);
  }
  close(ready[1]);
  if (read(ready[0], &answer, 1) != 1) {
    fprintf(stderr, "The Lorewick could not unpack its files in %s.\n", folder);
    return 127;
  }
  setenv("APPIMAGE", image, 1);
  setenv("APPDIR", folder, 1);
  setenv("ARGV0", words[0], 1);
  snprintf(program, sizeof program, "%s/AppRun", folder);
  execv(program, words);
  perror(program);
  return 127;
}
