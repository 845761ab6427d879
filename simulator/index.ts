export { portsFrom } from '@/common/ports'
export { writeBackendPackage } from './backend/package'
export { startBackend } from './backend/server'
export { startSimulator } from './main'
