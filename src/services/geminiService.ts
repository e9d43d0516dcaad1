import { AI_VISION_MODEL_ID } from '../config/constants'
import { askForText, requireAiAddress } from './backend/aiRequests'

export { notifyAdminOfAlert } from './adminAlertService'
export { extractGuardCardData, type GuardCardExtractionResult } from './people/guardCardReader'
export { generateShiftReport } from './reports/shiftReportWriter'

export interface ImageForAnalysis {
  /** Without the "data:" head. */
  base64Image: string
  mimeType: string
}

/** Describes a photo that an officer took; `description` is the officer's note. */
export async function analyzeImageWithGemini(
  base64Image: string,
  mimeType: string,
  description: string,
): Promise<string> {
  requireAiAddress()
  const body = { action: 'analyzeImage', base64Image, mimeType, description, model: AI_VISION_MODEL_ID }
  return askForText(body, 'image analysis')
}

export async function analyzeMultipleImagesWithGemini(
  images: ImageForAnalysis[],
  description: string,
): Promise<string> {
  requireAiAddress()
  const [first] = images
  if (!first) throw new Error('No images provided')
  if (images.length === 1) return analyzeImageWithGemini(first.base64Image, first.mimeType, description)
  const body = {
    action: 'analyzeMultipleImages',
    images: images.map(({ base64Image, mimeType }, index) => ({ base64Image, mimeType, index: index + 1 })),
    description,
    model: AI_VISION_MODEL_ID,
  }
  return askForText(body, 'multi-image analysis')
}
