const JPEG_START = 0xffd8
const APP1 = 0xffe1
const ORIENTATION_TAG = 0x0112
const LONGEST_HEAD_BYTES = 65_536

/** How a JPEG was turned when it was taken, from 1 (upright) to 8; 1 for everything that says nothing about it. */
export async function readExifOrientation(file: Blob): Promise<number> {
  try {
    return findOrientation(new DataView(await file.slice(0, LONGEST_HEAD_BYTES).arrayBuffer()))
  } catch {
    // The file cannot be read, or it ends before its own lengths say so.
    return 1
  }
}

function findOrientation(head: DataView): number {
  if (head.getUint16(0) !== JPEG_START) return 1
  let segment = 2
  while (head.getUint16(segment + 2) > 8) {
    const marker = head.getUint16(segment)
    if (marker === APP1) return readOrientationTag(head, segment + 4)
    if (marker >> 8 !== 0xff) return 1
    segment += 2 + head.getUint16(segment + 2)
  }
  return 1
}

function readOrientationTag(head: DataView, start: number): number {
  const isExif = head.getUint32(start) === 0x45786966 && head.getUint16(start + 4) === 0
  if (!isExif) return 1
  const tiff = start + 6
  const isLittleEndian = head.getUint16(tiff) === 0x4949
  const directory = tiff + head.getUint32(tiff + 4, isLittleEndian)
  const entryCount = head.getUint16(directory, isLittleEndian)
  for (let index = 0; index < entryCount; index++) {
    const entry = directory + 2 + index * 12
    if (head.getUint16(entry, isLittleEndian) !== ORIENTATION_TAG) continue
    const orientation = head.getUint16(entry + 8, isLittleEndian)
    if (orientation >= 1 && orientation <= 8) return orientation
  }
  return 1
}
