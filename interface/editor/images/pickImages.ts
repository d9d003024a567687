import { imageType } from '../../../shared/library/imageFiles';

/** The images among the files that the author chooses, and whether there were others: the host passes over them. */
export async function pickImages(): Promise<{ filePaths: string[]; hasOthers: boolean }> {
  const chosen = await window.lorewick.media.pickFiles();
  const filePaths = chosen.filter(imageType);
  return { filePaths, hasOthers: filePaths.length < chosen.length };
}
