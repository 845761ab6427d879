#!/bin/bash
# Starts the trading backend beside this script. Exit code 0: it runs.
set -uo pipefail

BACKEND_ROOT="$(cd "$(dirname "${BASH_SOURCE[0]}")" && pwd)"
APP_DIR="${BACKEND_ROOT}/velko_trading"
EXECUTABLE="${APP_DIR}/velko_trading"
LOG_DIR="${BACKEND_ROOT}/logs"
LOG_FILE="${LOG_DIR}/backend-stdout.log"
PID_FILE="${BACKEND_ROOT}/velko_trading.pid"
MAX_LOG_BYTES=10485760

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

if [ -f "${LOG_FILE}" ]; then
  log_bytes="$(stat -c %s "${LOG_FILE}" 2>/dev/null || stat -f %z "${LOG_FILE}" 2>/dev/null || echo 0)"
  if [ "${log_bytes}" -gt "${MAX_LOG_BYTES}" ]; then
    mv -f "${LOG_FILE}" "${LOG_FILE}.1"
    log "日志超过 10MB，已轮转到 backend-stdout.log.1"
  fi
fi

log "=== 启动请求 ==="
log "后端目录: ${BACKEND_ROOT}"

if [ ! -f "${EXECUTABLE}" ]; then
  log "ERROR: 后端可执行文件不存在: ${EXECUTABLE}"
  exit 1
fi

if [ -f "${PID_FILE}" ]; then
  pid="$(cat "${PID_FILE}" 2>/dev/null)"
  if [ -n "${pid}" ] && is_backend "${pid}"; then
    log "后端已在运行（PID=${pid}），跳过启动"
    exit 0
  fi
  log "PID 文件存在但进程已死（PID=${pid:-空}），清理后重启"
  rm -f "${PID_FILE}"
fi

if [ ! -x "${EXECUTABLE}" ]; then
  log "可执行位缺失，补 chmod +x"
  chmod +x "${EXECUTABLE}" || log "WARN: chmod +x 失败"
fi

if [ "$(uname -s)" = "Darwin" ]; then
  # An ad-hoc signature is bound to the content: after a copy or a partial update the system kills the process.
  if codesign --verify --strict "${EXECUTABLE}" 2>/dev/null; then
    log "签名校验通过"
  else
    log "签名校验未通过，执行 ad-hoc 重签"
    if codesign --force --sign - "${EXECUTABLE}" 2>>"${LOG_FILE}"; then
      log "ad-hoc 重签完成"
    else
      log "WARN: ad-hoc 重签失败，启动可能被 Gatekeeper 拦截"
    fi
  fi
  if xattr -p com.apple.quarantine "${EXECUTABLE}" >/dev/null 2>&1; then
    log "检测到 com.apple.quarantine，尝试移除"
    xattr -dr com.apple.quarantine "${BACKEND_ROOT}" 2>>"${LOG_FILE}" || log "WARN: 移除隔离标记失败"
  fi
fi

# The backend finds its database and its own logs beside its executable.
if ! cd "${APP_DIR}"; then
  log "ERROR: 无法进入 ${APP_DIR}"
  exit 1
fi

log "启动后端: ${EXECUTABLE}"
nohup "${EXECUTABLE}" >>"${LOG_FILE}" 2>&1 </dev/null &
pid=$!
echo "${pid}" >"${PID_FILE}"
log "后端已启动，PID=${pid}"

sleep 2
if is_backend "${pid}"; then
  log "2 秒后进程仍存活，启动成功"
  exit 0
fi
log "ERROR: 进程启动后立即退出（PID=${pid}）"
log "排查建议: 手动执行 ${EXECUTABLE} 看终端输出；若显示 killed 即为签名问题"
rm -f "${PID_FILE}"
exit 1
