/*
 * Writes five PDF objects one after the other, notes where each begins and ends with the table of
 * these places, which readers use to find them.
 */
import type { Bytes } from '../../frame/store/keptBytes'

/** A page of plain text as a PDF file; the first line is its title. */
export function textPage(lines: string[]): Bytes {
  // Brackets delimit text in PDF, so 'a (b)' becomes 'a \(b\)'.
  const escaped = lines.map((line) => line.replace(/[\\()]/g, '\\$&'))
  const [title, ...rest] = escaped
  // Moves are relative: the title is at height 760, the next line at 760 - 14 - 20 = 726, then
  // 706.
  const text = `BT /F1 20 Tf 72 760 Td (${title}) Tj /F1 12 Tf 0 -14 Td ${rest.map((line) => `0 -20 Td (${line}) Tj`).join(' ')} ET`
  // References such as '4 0 R' count on this order: an object's number is its index plus one.
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> >> >>',
    `<< /Length ${text.length} >>\nstream\n${text}\nendstream`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>',
  ]
  let file = '%PDF-1.4\n'
  const places = objects.map((object, index) => {
    // Characters count as bytes because the file is written as latin1. The first object begins at
    // 9, right after the header line.
    const place = file.length
    file += `${index + 1} 0 obj\n${object}\nendobj\n`
    return `${String(place).padStart(10, '0')} 00000 n \n`
  })
  const start = file.length
  file += `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${places.join('')}`
  file += `trailer\n<< /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${start}\n%%EOF\n`
  return new Uint8Array(Buffer.from(file, 'latin1'))
}
