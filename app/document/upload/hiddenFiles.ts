/** What Office, Windows and Macs hide in folders: "~$Plan.docx" says who has the document open. */
const HIDDEN = /^(\.|~\$|(thumbs\.db|desktop\.ini)$)/i

/** Whether something below a folder is hidden from whoever looks into it, by its path from there. */
export const isHidden = (path: string) => path.split('/').some((name) => HIDDEN.test(name))
