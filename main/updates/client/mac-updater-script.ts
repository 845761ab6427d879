/*
 * Builds the text of a bash script from a short head, which holds the arguments and folders, and a
 * fixed body. The body waits for the client's processes to end, tries the swap with plain mv, and
 * repeats it through osascript with administrator rights if that fails. The old bundle stays
 * beside the new one as "$APP.old" until the end, so that a failed swap can be moved back. Success
 * and failure both open "$APP"; a failure shows a dialog first and exits with 1.
 */
import { shellLiteral } from '../../quoting'

/**
 * The script that swaps the bundles once the client has quit; its arguments are the installed and the staged bundle.
 * It must run in the bash 3.2 of macOS, which misreads an unbraced variable that a Chinese character follows.
 */
export function buildMacUpdaterScript(stagingFolder: string, logFolder: string): string {
  // "#!" must be the very first characters, so nothing may stand between the backtick and it. The
  // two folders become part of the source and need shellLiteral, while the bundles arrive as
  // arguments and only need double quotes.
  return `#!/bin/bash
APP="$1"
NEW_APP="$2"
OLD_APP="$APP.old"
STAGING=${shellLiteral(stagingFolder)}
LOG_DIR=${shellLiteral(logFolder)}
${BODY}`
}

/**
 * String.raw keeps the backslashes of the sed patterns as typed. It still evaluates a dollar sign
 * followed by a brace, so bash variables are written without braces here. In the administrator
 * path, "false" keeps the failure status after moving the old bundle back, and "true" stops a
 * failed chown or xattr from undoing a finished swap.
 */
const BODY = String.raw`LOG_FILE="$LOG_DIR/updater-$(date +%Y%m%d-%H%M%S).log"
USER_NAME="$(id -un)"

mkdir -p "$LOG_DIR"
exec >>"$LOG_FILE" 2>&1
echo "$(date) Mac updater started"
echo "APP=$APP"
echo "NEW_APP=$NEW_APP"
echo "USER=$USER_NAME"
caffeinate -i -w $$ &

# Texts reach AppleScript as arguments, so that no path is ever parsed as code.
fail() {
  osascript -e 'on run argv' \
    -e 'display dialog (item 1 of argv) buttons {"确定"} default button 1 with icon stop' -e 'end run' "$1"
  open "$APP"
  exit 1
}
quoted() {
  printf "'%s'" "$(printf '%s' "$1" | LC_ALL=C sed "s/'/'\"'\"'/g")"
}
restore_old() {
  if [ ! -e "$APP" ] && [ -d "$OLD_APP" ]; then mv "$OLD_APP" "$APP"; fi
}

if [ ! -d "$NEW_APP" ]; then
  echo "ERROR: NEW_APP not found at $NEW_APP"
  fail "更新失败：新版本文件丢失，请重新下载"
fi

# Covers the client's helper processes too. Letters beyond ASCII reach pgrep differently in each locale.
CLIENT="$(printf '%s/Contents' "$APP" | LC_ALL=C sed -e 's/[][\\.*^$+?(){}|]/\\&/g' -e 's/[^ -~]\{1,\}/[^\/]+/g')"
checks=0
while [ "$checks" -lt 30 ] && pgrep -f "$CLIENT" >/dev/null; do
  sleep 0.5
  checks=$((checks + 1))
done
if pgrep -f "$CLIENT" >/dev/null; then
  echo "Old process still alive after 15s, force-killing..."
  pkill -9 -f "$CLIENT"
  sleep 1
else
  echo "Old process gone."
fi

replaced=0
rm -rf "$OLD_APP"
# Onto a folder that could not be removed, mv would move the bundle inside it.
if [ ! -e "$OLD_APP" ] && mv "$APP" "$OLD_APP" && mv "$NEW_APP" "$APP"; then
  replaced=1
  echo "Fast path succeeded."
else
  restore_old
  app="$(quoted "$APP")"
  old="$(quoted "$OLD_APP")"
  swap="[ -e $app ] && rm -rf $old && mv $app $old && { mv $(quoted "$NEW_APP") $app || { mv $old $app; false; }; }"
  adopt="{ chown -R $(quoted "$USER_NAME:staff") $app; xattr -cr $app; true; }"
  if osascript -e 'on run argv' \
    -e 'do shell script (item 1 of argv) with administrator privileges' -e 'end run' "$swap && $adopt"; then
    replaced=1
    echo "Admin path succeeded."
  else
    echo "Admin path failed or user cancelled."
  fi
fi

if [ "$replaced" != 1 ] || [ ! -d "$APP/Contents" ]; then
  echo "ERROR: Replace failed, attempting rollback..."
  if [ "$replaced" = 1 ] && [ -d "$OLD_APP" ]; then rm -rf "$APP"; fi
  restore_old
  fail "更新失败，已保留原版本。日志: $LOG_FILE"
fi

echo "Launching new app..."
open "$APP"
rm -rf "$OLD_APP" "$STAGING" &
echo "$(date) Update complete."
exit 0
`
