import { describe, expect, it } from 'vitest'
import { readExifOrientation } from './exifOrientation'
import { measureEdges } from './imageTasks'
import { compressDataUrl, compressImageFile, validateImageFile } from './imageValidation'

const MISMATCH = 'File content does not match its declared type. The file may be corrupted or tampered with.'
const UNREADABLE = 'Failed to read image. The file may be corrupted.'
const PNG_START = '\x89PNG'

const toFile = (content: string, type: string) =>
  new File([Uint8Array.from(content, (sign) => sign.charCodeAt(0))], 'gate.jpg', { type })

describe('validateImageFile', () => {
  it.each([
    [toFile('x'.repeat(10_485_761), 'text/plain'), 'File too large (10.0MB). Maximum size is 10.0MB.'],
    [toFile('x'.repeat(10_485_760), 'image/png'), MISMATCH],
    [
      toFile('GIF89a', 'image/gif'),
      'Invalid file type "image/gif". Allowed: image/jpeg, image/png, image/webp, image/heic, image/heif',
    ],
    [toFile('#!/bin/sh', 'image/png'), MISMATCH],
    [toFile('\xff\xd8', 'image/jpeg'), MISMATCH],
    [toFile('RIFFsizeWAVE', 'image/webp'), MISMATCH],
    // These begin like pictures, whatever they claim to be, and then cannot be decoded.
    [toFile(PNG_START, 'image/jpeg'), UNREADABLE],
    [toFile('RIFFsizeWEBP', 'image/webp'), UNREADABLE],
    [toFile('sizeftypheic', 'image/heic'), UNREADABLE],
  ])('refuses case %#', async (file, error) => {
    expect(await validateImageFile(file)).toMatchObject({ valid: false, error, sizeBytes: file.size })
  })
})

it('leaves small files and videos as they are, without opening them', async () => {
  for (const file of [toFile('x'.repeat(511_999), 'image/jpeg'), toFile('x'.repeat(512_000), 'video/mp4')]) {
    expect(await compressImageFile(file)).toBe(file)
  }
  const broken = toFile('x'.repeat(512_000), 'image/jpeg')
  await expect(compressImageFile(broken)).rejects.toThrow('Failed to load image for compression')
  await expect(compressDataUrl('data:image/png;base64,?')).rejects.toThrow('Failed to load image for compression')
})

it('tells sharp pictures from blurred ones', () => {
  const draw = (size: number, shade: (x: number, y: number) => number) =>
    Array.from({ length: size * size }, (_, i) => Array(4).fill(shade(i % size, Math.floor(i / size)))).flat()
  expect(
    measureEdges(
      draw(8, () => 128),
      8,
      8,
    ),
  ).toBeCloseTo(0)
  expect(
    measureEdges(
      draw(8, (x) => x * 10),
      8,
      8,
    ),
  ).toBeCloseTo(0)
  // Every inner pixel of a board of 0 and 100 differs by 4 x 100 from its neighbours, up or down.
  expect(
    measureEdges(
      draw(8, (x, y) => ((x + y) % 2) * 100),
      8,
      8,
    ),
  ).toBeCloseTo(400 ** 2)
})

describe('readExifOrientation', () => {
  const EXIF = 'Exif\0\0'
  const segment = (marker: string, content: string) =>
    `\xff${marker}${String.fromCharCode((content.length + 2) >> 8, (content.length + 2) & 255)}${content}`
  // A directory with the picture's width (tag 0x0100) and its orientation, each in a 12-byte entry.
  const bigEndian = (value: string) =>
    `${EXIF}MM\0*\0\0\0\x08\0\x02\x01\0\0\x03\0\0\0\x01\0\x05\0\0\x01\x12\0\x03\0\0\0\x01\0${value}\0\0\0\0\0\0`
  const littleEndian = `${EXIF}II*\0\x08\0\0\0\x01\0\x12\x01\x03\0\x01\0\0\0\x06\0\0\0\0\0\0\0`
  const jfif = segment('\xe0', 'JFIF\0\x01\x01\0\0\x01\0\x01\0\0')

  it.each([
    ['big-endian, behind another segment', `\xff\xd8${jfif}${segment('\xe1', bigEndian('\x06'))}`, 6],
    ['little-endian', `\xff\xd8${segment('\xe1', littleEndian)}`, 6],
    ['a value that does not exist', `\xff\xd8${segment('\xe1', bigEndian('\x09'))}`, 1],
    ['APP1 of another kind first', `\xff\xd8${segment('\xe1', 'http://ns.adobe')}${segment('\xe1', littleEndian)}`, 1],
    ['cut off', `\xff\xd8${segment('\xe1', littleEndian)}`.slice(0, 30), 1],
    ['no EXIF', `\xff\xd8${jfif}${segment('\xdb', '0123456789')}`, 1],
    ['a PNG', PNG_START, 1],
  ])('%s', async (_, content, orientation) => {
    expect(await readExifOrientation(toFile(content, 'image/jpeg'))).toBe(orientation)
  })
})
