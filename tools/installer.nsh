# electron-builder includes this in the client's Windows installer.

# An update starts the old client's uninstaller, which empties the install folder. Where that folder also holds an engine
# with its database, or is the user's own data folder, this version's uninstaller takes its place and removes only the
# client. The macro opens a block that its caller ends.
!macro ifHoldsData FOLDER
  ${if} ${FileExists} "${FOLDER}\backend\*.*"
  ${orIf} ${FileExists} "${FOLDER}\resources\backend\*.*"
  ${orIf} ${FileExists} "${FOLDER}\Local State"
!macroend

!macro customHeader
  !ifndef BUILD_UNINSTALLER
    # Sections run in their order, and the one that starts the old uninstaller follows.
    Section "-keepData"
      !insertmacro replaceUninstaller HKCU
      !insertmacro replaceUninstaller HKLM
    SectionEnd
  !endif
!macroend

!macro replaceUninstaller ROOT_KEY
  ReadRegStr $0 ${ROOT_KEY} "${INSTALL_REGISTRY_KEY}" InstallLocation
  ReadRegStr $1 ${ROOT_KEY} "${UNINSTALL_REGISTRY_KEY}" UninstallString
  ${if} $0 != ""
  ${andIf} $1 != ""
    !insertmacro ifHoldsData $0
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
  ${endIf}
!macroend

!macro customUnInstall
  ${if} ${isUpdated}
    !insertmacro ifHoldsData $INSTDIR
      ClearErrors
      Delete "$INSTDIR\${APP_EXECUTABLE_FILENAME}"
      ${if} ${Errors}
        Abort
      ${endIf}
      Delete "$INSTDIR\*.exe"
      Delete "$INSTDIR\*.dll"
      Delete "$INSTDIR\*.pak"
      Delete "$INSTDIR\*snapshot*.bin"
      Delete "$INSTDIR\icudtl.dat"
      Delete "$INSTDIR\vk_swiftshader_icd.json"
      Delete "$INSTDIR\LICENSE*.*"
      Delete "$INSTDIR\uninstallerIcon.ico"
      RMDir /r "$INSTDIR\locales"
      ${ifNot} ${FileExists} "$INSTDIR\resources\backend\*.*"
        RMDir /r "$INSTDIR\resources"
      ${endIf}
      # The uninstaller goes on to delete this folder.
      StrCpy $INSTDIR "$PLUGINSDIR\removed"
    ${endIf}
  ${else}
    # The trading engine runs without the client, and would trade on without a window.
    nsExec::Exec `"$SYSDIR\taskkill.exe" /F /IM velko_trading.exe /T`
    Pop $R0
  ${endIf}
!macroend
