/** A Chinese letter takes longer to read than others. */
export const readingMs = (text: string) =>
    [...text].reduce((ms, letter) => ms + (letter >= "\u2e80" ? 250 : 70), 2000);
