/**
 * What the installer puts into the install folder. Whatever else is there belongs to the user.
 * "tools/installer.nsh" removes the same.
 */
export const PROGRAM_FILES = [
  'Corvane.exe',
  'chrome_100_percent.pak',
  'chrome_200_percent.pak',
  'd3dcompiler_47.dll',
  'dxcompiler.dll',
  'dxil.dll',
  'ffmpeg.dll',
  'icudtl.dat',
  'libEGL.dll',
  'libGLESv2.dll',
  'LICENSE.electron.txt',
  'LICENSES.chromium.html',
  'resources.pak',
  'snapshot_blob.bin',
  'v8_context_snapshot.bin',
  'vk_swiftshader.dll',
  'vk_swiftshader_icd.json',
  'vulkan-1.dll',
  'locales',
  'resources',
  'uninstallerIcon.ico',
  'Uninstall Corvane.exe',
  // Left by an update that was interrupted.
  'Corvane.old',
]
