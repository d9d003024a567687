import { imageType } from '../../../shared/library/imageFiles';

/** Lets the author choose files and returns the images among them. `hasOthers`: some files were no images. */
export async function pickImages(): Promise<{ filePaths: string[]; hasOthers: boolean }> {
  const chosen = await window.lorewick.media.pickFiles();
  const filePaths = chosen.filter(imageType);
  return { filePaths, hasOthers: filePaths.length < chosen.length };
}
