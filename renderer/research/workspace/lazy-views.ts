/*
 * Wraps dynamic imports in Vue async components that share one fallback: when a loader rejects,
 * PageLoadFailure is rendered in place of the view.
 */
import { defineAsyncComponent, h, type AsyncComponentLoader, type Component } from 'vue'
import PageLoadFailure from '@/renderer/research/foundation/kit/PageLoadFailure.vue'

/**
 * The type parameter lets each wrapper keep the props of its view.
 */
const lazy = <View extends Component>(loader: AsyncComponentLoader<View>) =>
  defineAsyncComponent({ loader, errorComponent: () => h(PageLoadFailure) })

/** Each loads with the first tab that needs it. */
export const SourceEditor = lazy(() => import('@/renderer/research/documents/editor/SourceEditor.vue'))
export const DocumentWorkspace = lazy(() => import('@/renderer/research/documents/document/DocumentWorkspace.vue'))
export const FilePreview = lazy(() => import('./previews/FilePreview.vue'))
