/** The font of labels and markups, on the page and in pictures. The same stands in the page's style sheet. */
export const labelFontFamily = '"PingFang SC", "Microsoft YaHei", sans-serif'
