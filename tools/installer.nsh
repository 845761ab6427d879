# electron-builder includes this in the client's Windows installer.

# The install folder may also hold an engine with its database, or files of the user's. So an uninstall removes only what
# the installer has put there, and so does an update, which starts the old client's uninstaller.
# "main/uninstall/windows/program-files.ts" lists the same.
!macro forEachProgramFile ACTION
  !insertmacro ${ACTION} "Corvane.exe"
  !insertmacro ${ACTION} "chrome_100_percent.pak"
  !insertmacro ${ACTION} "chrome_200_percent.pak"
  !insertmacro ${ACTION} "d3dcompiler_47.dll"
  !insertmacro ${ACTION} "dxcompiler.dll"
  !insertmacro ${ACTION} "dxil.dll"
  !insertmacro ${ACTION} "ffmpeg.dll"
  !insertmacro ${ACTION} "icudtl.dat"
  !insertmacro ${ACTION} "libEGL.dll"
  !insertmacro ${ACTION} "libGLESv2.dll"
  !insertmacro ${ACTION} "LICENSE.electron.txt"
  !insertmacro ${ACTION} "LICENSES.chromium.html"
  !insertmacro ${ACTION} "resources.pak"
  !insertmacro ${ACTION} "snapshot_blob.bin"
  !insertmacro ${ACTION} "v8_context_snapshot.bin"
  !insertmacro ${ACTION} "vk_swiftshader.dll"
  !insertmacro ${ACTION} "vk_swiftshader_icd.json"
  !insertmacro ${ACTION} "vulkan-1.dll"
!macroend

!macro forEachProgramFolder ACTION
  !insertmacro ${ACTION} "locales"
  ${ifNot} ${FileExists} "$INSTDIR\resources\backend\*.*"
    !insertmacro ${ACTION} "resources"
  ${endIf}
!macroend

!macro customHeader
  !ifndef BUILD_UNINSTALLER
    # An older client's uninstaller empties the whole folder, so this version's takes its place. Sections run in their
    # order, and the one that starts the old uninstaller follows.
    Section "-replaceUninstaller"
      !insertmacro replaceUninstaller HKCU
      !insertmacro replaceUninstaller HKLM
    SectionEnd
  !endif
!macroend

!macro replaceUninstaller ROOT_KEY
  ReadRegStr $1 ${ROOT_KEY} "${UNINSTALL_REGISTRY_KEY}" UninstallString
  ${if} $1 != ""
    Push $1
    Call GetInQuotes
    Pop $1
    ClearErrors
    SetOverwrite try
    File "/oname=$1" "${UNINSTALLER_OUT_FILE}"
    SetOverwrite on
    ${if} ${Errors}
      # A file in use. Without this value no uninstaller is started, and the new files replace the old ones.
      DeleteRegValue ${ROOT_KEY} "${UNINSTALL_REGISTRY_KEY}" UninstallString
    ${endIf}
  ${endIf}
!macroend

!macro customUnInstall
  ${ifNot} ${isUpdated}
    # The trading engine runs without the client, and would trade on without a window.
    nsExec::Exec `"$SYSDIR\taskkill.exe" /F /IM velko_trading.exe /T`
    Pop $R0
  ${endIf}
!macroend

!macro customRemoveFiles
  ${if} ${isUpdated}
    # Set aside first, so that the old client comes back whole when one of its files is in use.
    StrCpy $R0 0
    CreateDirectory "$PLUGINSDIR\old-install"
    !insertmacro forEachProgramFile setFileAside
    !insertmacro forEachProgramFolder setFolderAside
    ${if} $R0 != 0
      Push ""
      Call un.restoreFiles
      Pop $R0
      Abort
    ${endIf}
  ${endIf}

  # A folder that is the current one cannot be removed.
  SetOutPath $TEMP
  !insertmacro forEachProgramFile removeFile
  !insertmacro forEachProgramFolder removeFolder
  Delete "$INSTDIR\uninstallerIcon.ico"
  Delete "$INSTDIR\Uninstall Corvane.exe"
  # Only when nothing else is in it.
  RMDir "$INSTDIR"
!macroend

!macro setFileAside NAME
  ${if} $R0 == 0
  ${andIf} ${FileExists} "$INSTDIR\${NAME}"
    ClearErrors
    Rename "$INSTDIR\${NAME}" "$PLUGINSDIR\old-install\${NAME}"
    ${if} ${Errors}
      StrCpy $R0 "${NAME}"
    ${endIf}
  ${endIf}
!macroend

!macro setFolderAside NAME
  ${if} $R0 == 0
    CreateDirectory "$PLUGINSDIR\old-install\${NAME}"
    Push "\${NAME}"
    Call un.atomicRMDir
    Pop $R0
  ${endIf}
!macroend

!macro removeFile NAME
  Delete "$INSTDIR\${NAME}"
!macroend

!macro removeFolder NAME
  RMDir /r "$INSTDIR\${NAME}"
!macroend
