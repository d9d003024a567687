interface OpeningChapter {
  title: string;
  html: string;
}

const paragraphs = (text: string): string =>
  text
    .trim()
    .split(/\n\s*\n/)
    .map((paragraph) => `<p>${paragraph.trim().replace(/_(.+?)_/g, '<em>$1</em>')}</p>`)
    .join('');

/** Written by hand, for the book that one sees first. */
export const OPENING_CHAPTERS: Record<string, OpeningChapter[]> = {
  'Low Water at Orrinmere': [
    {
      title: 'The Bell Under the Water',
      html: paragraphs(`
The tide went out of Orrinmere the way a guest leaves a long dinner: slowly, then with its coat already on. By six the piers stood bare to the ankle, and by half past the old road showed itself, a grey spine of stones running from the ferry steps to nowhere that was still there.

Ysa Marrec watched it from the wheelhouse with her gloves in her lap. Eleven winters she had taken the ferry over that road, and she had never once set a foot on it. Pilots didn’t. You could know a thing too well from above.
`),
    },
  ],
};
