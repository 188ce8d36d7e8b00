/** What all markups have in common besides their own colour, on the page and in pictures. */
export const markupColors = {
  /** Around letters, so that they can be read on any ground. */
  letterOutline: 'rgb(10 12 16 / 0.94)',
  /** Behind the letters of dots and capsules, and around discs. */
  ground: 'rgb(18 22 29 / 0.94)',
  dotBorder: 'rgb(255 255 255 / 0.5)',
  angleBorder: 'rgb(255 122 26 / 0.5)',
  capsuleText: '#f5f7fb',
}
