; The installer for Windows. It installs for one user without administrator rights, and doesn't touch the library, which is
; in another folder. An update runs it with "/S" (silent) and "/open" (opens the application afterwards).
Target amd64-unicode
!include MUI2.nsh
!include FileFunc.nsh

!define NAME "The Lorewick"
!define KEY "Software\Microsoft\Windows\CurrentVersion\Uninstall\TheLorewick"
!define PROGRAM "$INSTDIR\${NAME}.exe"

Name "${NAME}"
OutFile "${OUTPUT}"
RequestExecutionLevel user
SetCompressor /SOLID lzma
!define MUI_ICON "${ICON}"
!define MUI_UNICON "${ICON}"
VIProductVersion "${VERSION}.0"
VIAddVersionKey ProductName "${NAME}"
VIAddVersionKey ProductVersion "${VERSION}"
VIAddVersionKey FileVersion "${VERSION}"
VIAddVersionKey FileDescription "${NAME}"
VIAddVersionKey CompanyName "${MAKER}"
VIAddVersionKey LegalCopyright "© ${MAKER}"

!insertmacro MUI_PAGE_INSTFILES
!define MUI_FINISHPAGE_RUN "${PROGRAM}"
!insertmacro MUI_PAGE_FINISH
!insertmacro MUI_UNPAGE_CONFIRM
!insertmacro MUI_UNPAGE_INSTFILES
!insertmacro MUI_LANGUAGE English
!insertmacro MUI_LANGUAGE Greek

LangString stillOpen ${LANG_ENGLISH} "The Lorewick is open. Close it, then press Retry."
LangString stillOpen ${LANG_GREEK} "Το The Lorewick είναι ανοιχτό. Κλείστε το και πατήστε «Επανάληψη»."
LangString failed ${LANG_ENGLISH} "The files could not be replaced. The version that you had is still there."
LangString failed ${LANG_GREEK} "Δεν ήταν δυνατή η αντικατάσταση των αρχείων. Η έκδοση που είχατε παραμένει."

!macro WaitUntilClosed
  StrCpy $1 0
  ${Do}
    ${IfNot} ${FileExists} "$INSTDIR\node.exe"
      ${ExitDo}
    ${EndIf}
    ; A running program can't be opened for writing.
    ClearErrors
    FileOpen $0 "$INSTDIR\node.exe" a
    ${IfNot} ${Errors}
      FileClose $0
      ${ExitDo}
    ${EndIf}
    IntOp $1 $1 + 1
    ; The application saves before it ends. Asks after 3 seconds, in a silent update only after 30.
    ${If} $1 > 60
    ${OrIfNot} ${Silent}
    ${AndIf} $1 > 6
      StrCpy $1 0
      MessageBox MB_RETRYCANCEL|MB_ICONEXCLAMATION "$(stillOpen)" /SD IDCANCEL IDRETRY +3
      RMDir /r "$INSTDIR.new"
      Abort
    ${EndIf}
    Sleep 500
  ${Loop}
!macroend

; Retries: Windows can't rename a folder while a virus scanner reads a file in it.
!macro MoveFolder FROM TO
  StrCpy $1 0
  ${DoWhile} ${FileExists} "${FROM}\*.*"
    Rename "${FROM}" "${TO}"
    IntOp $1 $1 + 1
    ${If} $1 > 100
      ${ExitDo}
    ${EndIf}
    Sleep 100
  ${Loop}
!macroend

Function .onInit
  StrCpy $INSTDIR "$LOCALAPPDATA\Programs\${NAME}"
FunctionEnd

Function un.onInit
  StrCpy $INSTDIR "$LOCALAPPDATA\Programs\${NAME}"
FunctionEnd

Function open
  ${GetParameters} $0
  ClearErrors
  ${GetOptions} $0 "/open" $1
  ${IfNot} ${Errors}
    Exec '"${PROGRAM}"'
  ${EndIf}
FunctionEnd

Function .onInstSuccess
  Call open
FunctionEnd

; After a failed update, this opens the old version again.
Function .onInstFailed
  Call open
FunctionEnd

Section
  ; The new version is unpacked beside the old one, and replaces it when it is complete.
  RMDir /r "$INSTDIR.new"
  SetOutPath "$INSTDIR.new"
  File /r "${FILES}/*"
  WriteUninstaller "$INSTDIR.new\uninstall.exe"
  SetOutPath "$TEMP"
  !insertmacro WaitUntilClosed
  RMDir /r "$INSTDIR.old"
  !insertmacro MoveFolder "$INSTDIR" "$INSTDIR.old"
  !insertmacro MoveFolder "$INSTDIR.new" "$INSTDIR"
  ${If} ${FileExists} "$INSTDIR.new\*.*"
    !insertmacro MoveFolder "$INSTDIR.old" "$INSTDIR"
    RMDir /r "$INSTDIR.new"
    MessageBox MB_ICONSTOP "$(failed)" /SD IDOK
    Abort
  ${EndIf}
  RMDir /r "$INSTDIR.old"

  CreateShortcut "$SMPROGRAMS\${NAME}.lnk" "${PROGRAM}"
  WriteRegStr HKCU "${KEY}" DisplayName "${NAME}"
  WriteRegStr HKCU "${KEY}" DisplayVersion "${VERSION}"
  WriteRegStr HKCU "${KEY}" Publisher "${MAKER}"
  WriteRegStr HKCU "${KEY}" DisplayIcon "${PROGRAM}"
  WriteRegStr HKCU "${KEY}" InstallLocation "$INSTDIR"
  WriteRegStr HKCU "${KEY}" UninstallString '"$INSTDIR\uninstall.exe"'
  WriteRegStr HKCU "${KEY}" QuietUninstallString '"$INSTDIR\uninstall.exe" /S'
  WriteRegDWORD HKCU "${KEY}" NoModify 1
  WriteRegDWORD HKCU "${KEY}" NoRepair 1
  ${GetSize} "$INSTDIR" "/S=0K" $0 $1 $2
  WriteRegDWORD HKCU "${KEY}" EstimatedSize $0
SectionEnd

Section Uninstall
  SetOutPath "$TEMP"
  !insertmacro WaitUntilClosed
  RMDir /r "$INSTDIR"
  Delete "$SMPROGRAMS\${NAME}.lnk"
  DeleteRegKey HKCU "${KEY}"
SectionEnd
