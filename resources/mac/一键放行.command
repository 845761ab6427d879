#!/bin/bash
# Removes the quarantine attribute from Corvane's own bundle, so that macOS runs it where it is.
APP="$(cd "$(dirname "$0")" && pwd)/Corvane.app"
# The copy on the disk image is read-only; the user runs the one in the Applications folder.
[ -w "${APP}" ] || APP="/Applications/Corvane.app"

if [ ! -d "${APP}" ]; then
  echo "未找到 Corvane.app。请把它和本文件放在同一个文件夹，或先拖入“应用程序”。"
  exit 1
fi
# With -s a symlink in the bundle is changed itself, never its target.
xattr -drs com.apple.quarantine "${APP}" 2>/dev/null
if xattr -p com.apple.quarantine "${APP}" >/dev/null 2>&1; then
  echo "未能放行，请确认当前用户可以修改：${APP}"
  exit 1
fi
echo "已放行：${APP}"
echo "请关闭本窗口，然后重新双击 Corvane.app。"
