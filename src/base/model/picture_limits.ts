/**
 * Pixels, each of which takes four bytes and more on the graphics card. A few kilobytes unpack to any size, and a card that runs
 * out of memory takes the whole view away.
 */
export const LARGEST_PICTURE = 8192 * 4096
