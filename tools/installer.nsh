# electron-builder includes this in the client's Windows installer.

# The trading engine runs without the client, and would trade on without a window. Every update runs this macro, too.
!macro customUnInstall
  ${ifNot} ${isUpdated}
    nsExec::Exec `"$SYSDIR\taskkill.exe" /F /IM velko_trading.exe /T`
    Pop $R0
  ${endIf}
!macroend
