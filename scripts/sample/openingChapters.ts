/**
 * Holds the chapters that were written by hand, by the title of their book, as HTML ready to be
 * stored. Each is written as plain text and converted once, when the module is loaded.
 * `addContents` looks a book up by its exact title, puts these chapters before the generated ones
 * and counts their words from the HTML. A book without an entry simply gets generated chapters
 * only. The order in a list is the order in the book. `addMarks` later searches one of the
 * chapters for fixed passages, so a change to its wording has to be made there as well.
 */
interface OpeningChapter {
  /**
   * Becomes the title of the chapter document as it stands, without any conversion. `addMarks`
   * finds "The Bell Under the Water" by it, so that one has to be the same in both places.
   */
  title: string;
  /**
   * One paragraph element after another with nothing between them, and emphasis as the only other
   * markup. Line breaks inside a paragraph have become single spaces. The comments rely on that:
   * the passage about the "grey spine of stones" runs over the end of a line in the text below,
   * and is found only because the break is a space here. Three stars get no markup of their own
   * and stay as a paragraph with that text.
   */
  html: string;
}

/** Converts a text to HTML: empty lines separate paragraphs, underscores make italics, three stars a scene break. */
const html = (text: string): string =>
  text
    .trim()
    .split(/\n\s*\n/)
    .map(
      (paragraph) =>
        `<p>${paragraph
          .trim()
          .replace(/\s*\n\s*/g, ' ')
          .replace(/_(.+?)_/g, '<em>$1</em>')}</p>`,
    )
    .join('');

/**
 * Lets a chapter be written as a block of text that starts and ends with a line break, since the
 * conversion trims both. Underscores have to open and close in the same paragraph, because each
 * paragraph is converted by itself. Several pairs in one paragraph stay apart: the one with
 * "_Heard it again. Did not go._" and "_Went._" gets two pieces in italics, and the words between
 * them stay upright. Nothing is escaped, so an ampersand or an angle bracket in the text would
 * reach the HTML as it is.
 */
const chapter = (title: string, text: string): OpeningChapter => ({ title, html: html(text) });

/** Chapters written by hand, for the books that people open first. */
export const OPENING_CHAPTERS: Record<string, OpeningChapter[]> = {
  'Low Water at Orrinmere': [
    chapter(
      'Ebb',
      `
The ferry at Orrinmere left on the hour and was never late, because Ysa Marrec didn’t believe in late. She believed in
the tide book, in dry gloves, and in counting. Forty-one steps from the boathouse to the water. Nine of them belonged to
the sea.

“Eight,” said Tam, who was fourteen and liked to be exact about other people’s business. “I can see the ninth.”

She looked. The ninth step stood there in the open air, green and dripping, like somebody who has come down to breakfast
in the wrong house.

“Go and fetch the book,” she said.

He went. She stayed on the eighth step with one hand on the rope and watched the ninth one dry. In eleven winters she had
seen it twice. Both times she had been told afterwards that she hadn’t.

* * *

The book was as heavy as a child and had been kept by three people in a hundred years. It said what the water would do,
and the water, on the whole, did it. Ysa ran her finger down the column for March. High water, twenty past four. Low
water, ten to eleven. In the last column, where there should have been a depth, somebody had drawn a short line, as one
does when there is nothing to count.

“What does the line mean?” said Tam.

“It means she ran out of ink.”

“It’s the same ink.”

“Then it means she ran out of sea,” said Ysa, and shut the book, and was annoyed to find that her hands had begun to
count something by themselves.

The passengers were waiting. There were six of them, a goat, and the Widow Tarn, who travelled for the conversation. Ysa
took them across. She kept the wheel where she had always kept it, and under the keel, where there had always been dark,
there was something paler that went on and on beside them, as straight as a street.

Nobody looked down. It was a thing one learned in Orrinmere before one learned to swim.
`,
    ),
    chapter(
      'What the Harbour Owed',
      `
Corvin Dace kept the harbour’s debts in a green ledger and its secrets in his head, and it was generally felt that the
ledger was the lighter of the two.

“You want the old tables,” he said. He didn’t say it as a question. He had a way of handing one’s own sentences back,
neatly folded.

“I want to know how often there was a line in the last column,” said Ysa.

“A line.”

“Instead of a depth.”

The harbour master got up and closed the window. Outside, two men were arguing about a net, and a third was enjoying it.
With the window shut they went on without a sound, like fish.

“Anneth Pell kept that book for forty years,” he said. “She made four mistakes in it. I have them here. A seven that is a
one, a Tuesday that was a Wednesday, a wreck that was raised again, and a husband.” He waited for her to smile, and when
she didn’t, he sat down. “There’s no line, Ysa.”

“I’ve got it in the boathouse.”

“Then I should leave it there.”

She thought about that for as long as it deserved. On the wall behind him hung the roster of the pilots, in gold on black,
and the first name on it was her brother’s. Nobody had ever had the heart to paint it out, or the heart to ask her.

“What does the harbour owe, then?” she said. “If you’ve got it all written down.”

Corvin Dace opened the ledger, as if he might really look. He turned over one page and then another.

“Us?” he said. “Oh, we’re paid up. It’s always the other side that thinks we’re not.”
`,
    ),
    chapter(
      'A Lamp for Anneth Pell',
      `
The lamp had stood on the hook by the boathouse door since last spring, and every evening Tam filled it. Nobody had told him
to. Nobody had told him to stop, either, which in Orrinmere came to the same thing.

“She took one like it,” he said. “So there’s a space.”

Ysa knew about the space. There were two hooks, and one of them had been empty for eleven years.

Anneth Pell had gone at low water, in her second-best coat. Sister Quay had seen her from the chapel, and had rung for the
pilots, and had then, she said, been sorry, because the old woman had turned round at the sound and waved. It was a
cheerful wave. It was how one waves to a shop that is closing.

They found her boots on the bottom step, side by side, with the laces tucked in.

* * *

“People who mean to drown don’t tuck in their laces,” said Ysa.

“What do people do who mean to come back?”

“They take the boots.”

Tam turned up the wick and looked at the flame until it stood still. He was quick with ropes, and slow with questions to which
he already had the answer.

“So she meant something else,” he said.
`,
    ),
    chapter(
      'The Bell Under the Water',
      `
The tide went out of Orrinmere the way a guest leaves a long dinner: slowly, then with its coat already on. By six the piers
stood bare to the ankle, and by half past the old road showed itself, a grey spine of stones running from the ferry steps to
nowhere that was still there.

Ysa Marrec watched it from the wheelhouse with her gloves in her lap. Eleven winters she had taken the ferry over that road,
and she had never once set a foot on it. Pilots didn’t. You could know a thing too well from above.

“You’ll want your boots,” said Tam.

“I’ll want the lamp. Boots are for people who mean to come back the same way.”

He laughed, because he was fourteen and took it for a joke, and she let him have it. Out past the third marker something
rang. It was not loud. It had the sound of a spoon set down in another room, and then, because the wind dropped, it had the
sound of a bell.

* * *

Anneth Pell had written about the bell only once, in the margin of the tide book, in the small upright hand she kept for
things that were not figures. _Heard it again. Did not go._ The ink had feathered where the page got wet. Under it, in another
year and with a worse pen: _Went._

Ysa shut the book on her finger and looked at the lamp, which Tam had filled without being asked.

“If I’m not on the steps when the water is,” she said, “you ring for Sister Quay, and you don’t ring twice.”

“Why not twice?”

“Because something out there might think it’s being answered.”

She went down. Forty-one, forty, thirty-nine. At the ninth step from the bottom she stopped counting, because from there on
the steps had never been anybody’s, and stood for a moment like a woman at a kerb, looking left and right for the sea.

Then she crossed.
`,
    ),
    chapter(
      'Neap',
      `
For nine days the water behaved. It came up to the mark and went down to the mark, and the town came out of its houses and
talked about the price of rope.

Ysa had sand in her gloves. She shook them out every evening, and every morning there was a little more.

“You went,” said Sister Quay. She had come down to the boathouse with a basket, so that it would look like eggs.

“I looked.”

“And?”

“It’s a road,” said Ysa. “It goes down, and then along. There are kerbstones. Somebody swept it.”

The nun put down the basket. There were eggs in it after all.

“When?” she said.

“I’d say on Thursday.”
`,
    ),
    chapter(
      'The Surveyor',
      `
Lucan Brae arrived by the noon ferry with two trunks, a brass instrument in a box of its own, and a letter that nobody was to
read. By one o’clock everybody knew what was in it.

“He’s to measure the sea,” said the Widow Tarn. “Top to bottom. They want it for a map.”

“It won’t hold still for him.”

“That’s what I said. I’ve sold him ninety fathoms of rope.”

Ysa found him on the steps in the evening. He was on the fourth from the top, in a good coat, with a notebook on his knee, and
he was looking at the water as one looks at a clerk who has said that it can’t be done today.

“Is it always this colour?” he said.

“What colour?”

He looked again. He was a tidy man, and she saw him cross something out.
`,
    ),
    chapter(
      'Ninety Fathoms of Rope',
      `
They let it down from the stern at slack water, with a lead on the end and a knot at every fathom. Tam called the knots. Lucan
Brae wrote them down.

“Thirty. Thirty-one.”

“The chart says six,” said the surveyor.

“Thirty-two,” said Tam.

Ysa held the wheel and kept her eyes on the chapel. She had crossed here this morning, with a goat, in five fathoms and a half.

At seventy the rope went slack. Nobody said anything. Then, quite gently, as one takes back a hand, it was pulled.
`,
    ),
  ],
  'The Year of Rain at Tollandry': [
    chapter(
      'The First Dry Minute',
      `
On the fourth of November, at ten past three in the afternoon, it stopped raining in Tollandry for the length of time that it
takes to boil an egg. Maud Tollan was boiling one, and so she is the only person who can say how long it was.

She had got used to the sound as one gets used to a relative. When it left the room she looked up to see who had died.

Then she did what any sensible woman would have done in her place, being the third Tollan to own the umbrella works and the
first to owe money on it. She ran out into the street in her stockings and prayed for it to start again.

“You’re dry,” said Piers Ashgrove from the other side of the road, in a voice of deep reproach.

“So are you.”

They looked at each other. Neither had seen the other’s hair before.
`,
    ),
  ],
  'The Hollin Street Clock': [
    chapter(
      'Seven Minutes',
      `
The clock on Hollin Street was seven minutes late. It had been seven minutes late when Nell was born, which is why she had two
birthdays, one on each side of midnight.

“Can’t you mend it?” she asked Mr Finch, who wound it on Sundays.

“It isn’t broken,” said Barnaby Finch. He was up the ladder with his head inside, so that his voice came out of the number
six. “It goes perfectly. It just isn’t here yet.”

Nell thought about that all the way to school. If the clock wasn’t here yet, then for seven minutes it had to be somewhere
else.

She turned round. She was going to be late anyway.
`,
    ),
  ],
  'Letters from Vessary': [
    chapter(
      'The House That Was Sold',
      `
The letters were in the bread bin. I mention it because everybody asks, and because my aunt still maintains that they were in
the desk, where letters belong.

There were forty of them, tied with the kind of string that one keeps. They were addressed to my grandfather at Vessary, in
four different hands, and not one of them had been opened.

I was eleven. I had been sent in to see whether anything was left in the kitchen. I came out again and said no.
`,
    ),
  ],
  'How to Keep a Notebook': [
    chapter(
      'One Is Enough',
      `
Keep one notebook. Not one for ideas, one for lists and a beautiful one for when you have something to say. You will never
have something to say in the beautiful one.

Keep it where your hand already goes. Write the date. Write on both sides of the paper. When it is full, put it on a shelf and
start another, and don’t read the old one for a year.

That is the whole method. The rest of this book is for people who, like me, would rather read about it.
`,
    ),
  ],
};
