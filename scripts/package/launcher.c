/*
 * The program that the author opens on Windows. It starts Node with the application, and ends. Node is a console
 * program, so it gets a hidden console, which the programs that it starts use too.
 */
#include <windows.h>
#include <shlwapi.h>
#include <stdlib.h>
#include <wchar.h>

#define LONGEST 32768

int WINAPI wWinMain(HINSTANCE instance, HINSTANCE before, PWSTR arguments, int show) {
  static WCHAR folder[LONGEST], node[LONGEST], command[LONGEST];
  STARTUPINFOW start = {.cb = sizeof start};
  PROCESS_INFORMATION process;
  (void)instance, (void)before, (void)arguments, (void)show;
  GetModuleFileNameW(NULL, folder, LONGEST);
  PathRemoveFileSpecW(folder);
  swprintf(node, LONGEST, L"%ls\\node.exe", folder);
  swprintf(command, LONGEST, L"\"%ls\" \"%ls\\resources\\app\\host\\main.js\"", node, folder);
  /* Not started in the application's folder: an update can't replace the working folder of a running program. */
  if (CreateProcessW(node, command, NULL, NULL, FALSE, CREATE_NO_WINDOW, NULL, _wgetenv(L"USERPROFILE"), &start, &process))
    return 0;
  MessageBoxW(NULL, L"The Lorewick could not start. Install it once more.", L"The Lorewick", MB_ICONERROR);
  return 1;
}
