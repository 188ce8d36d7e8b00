/** The font of labels and markups, on the page and in pictures. The same stands in the page's style sheet. */
export const labelFontFamily = '"PingFang SC", "Microsoft YaHei", sans-serif'
/** Of the texts that the user writes, and of the numbers in dots. */
export const markupFontWeight = 900
/** From one line of a label to the next, as a factor of the font size. */
export const labelLineHeight = 1.2
