/*
 * What the author opens on Windows: starts Node with the application, and ends. Node is a program for consoles: it gets
 * one that is never shown, and so do the helpers that it starts.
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
  /* Its working folder could not be replaced by an update: not the application's own. */
  if (CreateProcessW(node, command, NULL, NULL, FALSE, CREATE_NO_WINDOW, NULL, _wgetenv(L"USERPROFILE"), &start, &process))
    return 0;
  MessageBoxW(NULL, L"The Lorewick could not start. Install it once more.", L"The Lorewick", MB_ICONERROR);
  return 1;
}
