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
  !insertmacro ${ACTION} "resources"
!macroend

!macro customHeader
  # Both are needed by the template's "_CHECK_APP_RUNNING".
  !include getProcessInfo.nsh
  Var pid

  !ifdef BUILD_UNINSTALLER
    !insertmacro defineMoveFiles
  !else
    Var registeredUninstaller

    # On a full drive the installer would remove the old client, leave a part of the new one and report success. It unpacks
    # the new client beside its archive before it copies it.
    Section "-checkSpace"
      !define /math CLIENT_MEGABYTES ${APP_64_UNPACKED_SIZE} / 1024
      !define /math UNPACKING_MEGABYTES ${CLIENT_MEGABYTES} * 2
      !insertmacro requireSpace "$TEMP" ${UNPACKING_MEGABYTES}
      !insertmacro requireSpace "$INSTDIR" ${CLIENT_MEGABYTES}
    SectionEnd

    # The section that follows would ask the same question, but after a refusal no client would run.
    Section "-askForRights"
      ${if} ${Silent}
      ${andIf} $hasPerMachineInstallation == "1"
      ${andIfNot} ${UAC_IsAdmin}
        !insertmacro UAC_RunElevated
        # Refused, not started, or started by an account that has no such rights either.
        ${if} $0 != 0
        ${orIf} $1 != 1
        ${orIf} $2 = 0x666666
          !insertmacro endWithOldClient "$(uninstallFailed)"
        ${endIf}
        Quit
      ${endIf}
    SectionEnd

    # An older client's uninstaller empties the whole folder, so this version's takes its place. Sections run in their
    # order, and the one that starts the old uninstaller follows.
    Section "-replaceUninstaller"
      !insertmacro replaceUninstaller HKCU
      ${if} ${UAC_IsAdmin}
        !insertmacro replaceUninstaller HKLM
      ${endIf}
    SectionEnd
  !endif
!macroend

# Ends the programs in the install folder. When Windows cannot end one, the template's own check would quit, and an update
# would leave no client running. So an update goes on: a file that such a program holds shows when it is set aside.
!macro customCheckAppRunning
  !insertmacro IS_POWERSHELL_AVAILABLE
  ${if} ${isUpdated}
    # Without PowerShell, "KILL_PROCESS" spares this process.
    StrCpy $pid 0
    ${for} $R1 1 7
      !insertmacro FIND_PROCESS "${APP_EXECUTABLE_FILENAME}" $R0
      ${if} $R0 != 0
        ${break}
      ${endIf}
      # The client quits by itself, once it has seen that this installer works.
      ${if} $R1 > 4
        !insertmacro KILL_PROCESS "${APP_EXECUTABLE_FILENAME}" 1
      ${endIf}
      Sleep 1000
    ${next}
  ${else}
    !insertmacro _CHECK_APP_RUNNING
  ${endIf}
!macroend

!macro requireSpace FOLDER MEGABYTES
  System::Call 'kernel32::GetDiskFreeSpaceEx(t "${FOLDER}", *l .r1, *l, *l) i .r0'
  System::Int64Op $1 / 1048576
  Pop $1
  ${if} $0 != 0 # The folder exists.
  ${andIf} $1 < ${MEGABYTES}
    !insertmacro endWithOldClient "${FOLDER}$\r$\n$(^SpaceRequired)${MEGABYTES} MB$\r$\n$(^SpaceAvailable)$1 MB"
  ${endIf}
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
      ${if} ${FileExists} "$1"
        # In use, so a copy of the new one is registered until the new client is.
        ReadRegStr $registeredUninstaller ${ROOT_KEY} "${UNINSTALL_REGISTRY_KEY}" UninstallString
        File "/oname=$PLUGINSDIR\uninstaller.exe" "${UNINSTALLER_OUT_FILE}"
        WriteRegStr ${ROOT_KEY} "${UNINSTALL_REGISTRY_KEY}" UninstallString '"$PLUGINSDIR\uninstaller.exe"'
      ${else}
        # Gone with its drive. Without this value no uninstaller is started.
        DeleteRegValue ${ROOT_KEY} "${UNINSTALL_REGISTRY_KEY}" UninstallString
      ${endIf}
    ${endIf}
  ${endIf}
!macroend

# The old client is whole. An update has ended it, and the trading engine with it, so both must run again.
!macro endWithOldClient MESSAGE
  ${if} $registeredUninstaller != ""
    WriteRegStr SHELL_CONTEXT "${UNINSTALL_REGISTRY_KEY}" UninstallString $registeredUninstaller
  ${endIf}
  ${if} ${isForceRun}
    # The client may still be quitting, and would refuse a second one.
    Sleep 8000
    ${StdUtils.ExecShellAsUser} $0 "$INSTDIR\${APP_EXECUTABLE_FILENAME}" "open" "--update-failed"
  ${else}
    MessageBox MB_OK|MB_ICONEXCLAMATION "${MESSAGE}" /SD IDOK
  ${endIf}
  SetErrorLevel 2
  Quit
!macroend

!macro customUnInstallCheck
  ${ifNot} ${Errors}
  ${andIf} $R0 != 0
    !insertmacro endWithOldClient "$(uninstallFailed)"
  ${endIf}
!macroend

!macro customUnInstallCheckCurrentUser
  # By now the client for all users has been removed, so the new one is installed even if the user's own one stays.
!macroend

!macro customInstall
  # As after a virus scanner has taken it away. The old client is gone by now, and an update shows nothing by itself.
  # The message must be closed first, because only one installer may be open.
  ${if} ${isForceRun}
  ${andIfNot} ${FileExists} "$INSTDIR\${APP_EXECUTABLE_FILENAME}"
    MessageBox MB_OK|MB_ICONEXCLAMATION|MB_TOPMOST "新版本没有安装完整，可能被安全软件删除了一部分。请关闭此提示，再重新下载并运行安装程序。"
  ${endIf}
!macroend

!macro customUnInstall
  ${ifNot} ${isUpdated}
    # The trading engine runs without the client, and would trade on without a window.
    nsExec::Exec `"$SYSDIR\taskkill.exe" /F /IM velko_trading.exe /T`
    Pop $R0
  ${endIf}
!macroend

!define SET_ASIDE "$INSTDIR\Corvane.old"

!macro customRemoveFiles
  ${if} ${isUpdated}
    # Set aside first, so that the old client comes back whole when one of its files is in use.
    !insertmacro bringFilesBack # Those of an attempt that was interrupted.
    RMDir /r "${SET_ASIDE}"
    CreateDirectory "${SET_ASIDE}"
    StrCpy $R0 0
    !insertmacro forEachProgramFile setFileAside
    !insertmacro forEachProgramFolder setFolderAside
    ${if} $R0 != 0
      # For up to ten seconds, as a virus scanner may hold a file that has just been moved.
      ${for} $R1 1 20
        StrCpy $R0 0
        !insertmacro bringFilesBack
        ${if} $R0 == 0
          ${break}
        ${endIf}
        Sleep 500
      ${next}
      Abort
    ${endIf}
  ${endIf}

  # A folder that is the current one cannot be removed.
  SetOutPath $TEMP
  RMDir /r "${SET_ASIDE}"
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
    Rename "$INSTDIR\${NAME}" "${SET_ASIDE}\${NAME}"
    ${if} ${Errors}
      StrCpy $R0 "${NAME}"
    ${endIf}
  ${endIf}
!macroend

!macro setFolderAside NAME
  ${if} $R0 == 0
    StrCpy $0 "$INSTDIR\${NAME}"
    StrCpy $1 "${SET_ASIDE}\${NAME}"
    Call un.moveFiles
  ${endIf}
!macroend

!macro bringFilesBack
  StrCpy $0 "${SET_ASIDE}"
  StrCpy $1 "$INSTDIR"
  Call un.moveFiles
!macroend

# Moves all files in the folder $0 and below into the folder $1. $R0 names one that is in use and stays.
# The folders are on one drive: Windows only copies a file in use to another drive, and reports that it was moved.
!macro defineMoveFiles
  Function un.moveFiles
    Push $2
    Push $3
    CreateDirectory "$1"
    FindFirst $2 $3 "$0\*.*"
    ${doUntil} $3 == ""
      ${if} $3 == "."
      ${orIf} $3 == ".."
      ${orIf} "$0\$3" == "$INSTDIR\resources\backend"
        # The last is an engine with its database.
      ${elseIf} ${FileExists} "$0\$3\*.*"
        Push $0
        Push $1
        StrCpy $0 "$0\$3"
        StrCpy $1 "$1\$3"
        Call un.moveFiles
        Pop $1
        Pop $0
      ${else}
        ClearErrors
        Rename "$0\$3" "$1\$3"
        ${if} ${Errors}
          StrCpy $R0 "$0\$3"
        ${endIf}
      ${endIf}
      FindNext $2 $3
    ${loop}
    FindClose $2
    RMDir "$0" # Only when it is empty.
    Pop $3
    Pop $2
  FunctionEnd
!macroend

!macro removeFile NAME
  Delete "$INSTDIR\${NAME}"
!macroend

!macro removeFolder NAME
  ${ifNot} ${FileExists} "$INSTDIR\${NAME}\backend\*.*"
    RMDir /r "$INSTDIR\${NAME}"
  ${endIf}
!macroend
