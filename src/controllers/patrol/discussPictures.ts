import { analyzeImageWithGemini, analyzeMultipleImagesWithGemini } from '../../services/geminiService'
import type { MediaStage } from '../../types/patrolEntry'
import type { PatrolWork } from './patrolWork'
import { askForComment } from './useEntryRecorder'

/** Has the pictures described, and resolves to what the assistant makes of them; null when that is nothing. */
export async function discussPictures(
  askPatrolAgent: PatrolWork['askPatrolAgent'],
  photos: string[],
  note: string,
  onStage?: (stage: MediaStage) => void,
): Promise<string | null> {
  onStage?.('analyzing')
  const images = photos.map(splitDataUrl)
  const [first] = images
  const analysis =
    first && images.length === 1
      ? await analyzeImageWithGemini(first.base64Image, first.mimeType, note)
      : await analyzeMultipleImagesWithGemini(images, note)
  onStage?.('responding')
  return askForComment(askPatrolAgent, buildQuestion(photos.length, note, analysis))
}

function splitDataUrl(dataUrl: string): { base64Image: string; mimeType: string } {
  const comma = dataUrl.indexOf(',')
  const mimeType = /^data:([^;,]+)/.exec(dataUrl)?.[1] ?? 'image/jpeg'
  return { base64Image: dataUrl.slice(comma + 1), mimeType }
}

function buildQuestion(photoCount: number, note: string, analysis: string): string {
  const [uploaded, pictures] = photoCount === 1 ? ['image', 'image'] : [`${photoCount} images`, 'images']
  return [
    `[SYSTEM EVENT: VISUAL DATA] Officer uploaded ${uploaded} with note: "${note}"`,
    '',
    'IMAGE ANALYSIS RESULTS:',
    analysis,
    '',
    `INSTRUCTION: You are the AI supervisor. Acknowledge the image upload with the timestamp. Then provide your assessment of what you see in the ${pictures} based on the analysis above. Mention specific details from the ${pictures}. If there are any security concerns or items of note, highlight them. Keep your response conversational but informative.`,
  ].join('\n')
}
