import type { Subject } from '@/shell/Subject'
import { ZvDocumentCacheService } from './data/ZvDocumentCacheService'
import { ZvFileCacheService } from './data/ZvFileCacheService'
import { dialogs } from './dialogs'
import { editorLoader } from './editor/editorLoader'

export const document: Subject = { dialogs, services: [ZvFileCacheService, ZvDocumentCacheService, editorLoader] }
