#!/bin/bash
# Removes Corvane, its backend and its data. A step that fails does not stop the others.
APP="/Applications/Corvane.app"
AGENT="client_corvane_1.0.cleanup"
: "${HOME:?}"

QUESTION="确定要卸载 Corvane 吗？

将删除：
• /Applications/Corvane.app
• 后端服务（~/Library/Application Support/Corvane）
• 日志、偏好与缓存"
choice="$(osascript -e 'on run argv' \
  -e 'button returned of (display dialog (item 1 of argv) with title "Corvane 卸载" buttons {"取消", "确定卸载"} default button "取消" with icon caution)' \
  -e 'end run' "${QUESTION}" 2>/dev/null)"
[ "${choice}" = "确定卸载" ] || exit 0

# By full path only, so that other programs that merely mention the name keep running.
stop_programs_in() {
  pkill -f "^$(printf '%s/' "$1" | LC_ALL=C sed -e 's/[][\\.*^$+?(){}|]/\\&/g' -e 's/[^ -~]\{1,\}/[^\/]+/g')"
}
stop_programs_in "${HOME}/Library/Application Support/Corvane/backend/velko_trading"
stop_programs_in "/Applications/backend/velko_trading"
stop_programs_in "${APP}/Contents"
sleep 1

launchctl bootout "gui/$(id -u)/${AGENT}" 2>/dev/null
rm -f "${HOME}/Library/LaunchAgents/${AGENT}.plist"

rm -rf "${HOME}/Library/Application Support/Corvane" "${HOME}/Library/Logs/Corvane" "${HOME}/Library/Caches/Corvane"
for id in client_corvane_1.0 com.corvane.client; do
  rm -rf "${HOME}/Library/Preferences/${id}.plist" \
    "${HOME}/Library/Saved Application State/${id}.savedState" \
    "${HOME}/Library/Caches/${id}"
done
rm -rf "${APP}"

osascript -e 'display notification "Corvane 已完全卸载" with title "Corvane"'
# In the background: Terminal asks before it closes a window whose script is still running.
osascript -e 'tell application "Terminal" to close (every window whose name contains "Uninstall Corvane")' >/dev/null 2>&1 &
exit 0
