#!/bin/bash
# Stops the trading backend beside this script, gracefully first: it leaves the broker and saves its database.
# Exit code 0: no backend runs any more.
set -uo pipefail

BACKEND_ROOT="$(cd "$(dirname "${BASH_SOURCE[0]}")" && pwd)"
EXECUTABLE="${BACKEND_ROOT}/velko_trading/velko_trading"
LOG_DIR="${BACKEND_ROOT}/logs"
LOG_FILE="${LOG_DIR}/backend-stdout.log"
PID_FILE="${BACKEND_ROOT}/velko_trading.pid"
GRACE_SECONDS=15

log() {
  printf '[%s] %s\n' "$(date '+%Y-%m-%d %H:%M:%S')" "$1" | tee -a "${LOG_FILE}"
}

# Only the full path counts: an editor that names the backend, a program of the same name elsewhere, or one that has got
# the backend's old process id is not the backend. Another user, who may share this folder, has a backend of their own.
# Letters beyond ASCII reach pgrep differently in each locale.
COMMAND_LINE="(^| )$(printf '%s' "${EXECUTABLE}" |
  LC_ALL=C sed -e 's/[][\\.*^$+?(){}|]/\\&/g' -e 's/[^ -~]\{1,\}/[^\/]+/g')( |\$)"
is_backend() {
  pgrep -U "$(id -u)" -f "${COMMAND_LINE}" | grep -Fx -- "$1" >/dev/null
}

mkdir -p "${LOG_DIR}"
log "=== 停止请求 ==="

pid="$(cat "${PID_FILE}" 2>/dev/null)"
if [ -z "${pid}" ] || ! is_backend "${pid}"; then
  log "PID 文件无效，按路径兜底查找"
  pid="$(pgrep -U "$(id -u)" -f "${COMMAND_LINE}" | head -n 1)"
fi
if [ -z "${pid}" ]; then
  log "未找到运行中的后端进程，无需停止"
  rm -f "${PID_FILE}"
  exit 0
fi

log "找到后端进程 PID=${pid}，发送 SIGTERM"
kill -TERM "${pid}" 2>/dev/null

for ((waited = 1; waited <= GRACE_SECONDS; waited++)); do
  sleep 1
  if ! is_backend "${pid}"; then
    log "进程已优雅退出（耗时 ${waited}s）"
    rm -f "${PID_FILE}"
    exit 0
  fi
done

log "WARN: ${GRACE_SECONDS}s 内未退出，发送 SIGKILL"
kill -KILL "${pid}" 2>/dev/null
sleep 1
if is_backend "${pid}"; then
  log "ERROR: SIGKILL 后进程仍存在（PID=${pid}）"
  exit 1
fi
log "进程已强制终止"
rm -f "${PID_FILE}"
exit 0
