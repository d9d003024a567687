const WORDS =
  'the tide went out of harbour and a lamp stood red on quay where nobody had lit it she said that old road showed itself under water bell rang once more before wind dropped ferry left steps bare to ankle he took for joke let him have'.split(
    ' ',
  );

/** Pseudo-random numbers, the same in every run. */
function createRandom(seed: number): (below: number) => number {
  let state = seed;
  return (below) => {
    state = (state * 48271) % 2147483647;
    return state % below;
  };
}

/** A long chapter as it is stored: 20,000 words in 800 paragraphs, with five images among them. */
export function longChapter({ words = 20_000, paragraphs = 800, images = 5 } = {}): string {
  const random = createRandom(7);
  const blocks: string[] = [];
  let wordsLeft = words;
  for (let left = paragraphs; left > 0; left--) {
    const average = wordsLeft / left;
    const length = left === 1 ? wordsLeft : Math.max(1, Math.round(average * (0.4 + random(13) / 10)));
    const count = Math.min(length, wordsLeft - (left - 1));
    blocks.push(`<p>${sentence(count, random)}</p>`);
    wordsLeft -= count;
  }
  for (let image = images; image > 0; image--) {
    blocks.splice(Math.round((image * paragraphs) / (images + 1)), 0, figure(image));
  }
  return blocks.join('');
}

function sentence(count: number, random: (below: number) => number): string {
  const text = Array.from({ length: count }, () => WORDS[random(WORDS.length)] ?? '');
  if (count > 12 && random(3) === 0) text[4] = `<em>${text[4]}</em>`;
  return `${text.join(' ')}.`;
}

const figure = (number: number): string =>
  `<figure data-author-image="" data-file-path="/sample/${number}.png" data-align="center" data-wrap="none" ` +
  'data-width-percent="60" class="author-image-block author-image-block--center" style="width: 60%">' +
  `<img src="/sample/${number}.png" alt="" style="width: 100%; height: auto; max-width: 100%;"><figcaption></figcaption></figure>`;
