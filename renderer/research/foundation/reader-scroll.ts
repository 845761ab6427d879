/** Dispatched to an element that is scrolled by script, but at the user's wish, such as by a drawn scrollbar. */
export const READER_SCROLL = 'yune:reader-scroll'

export const announceReaderScroll = (scroller: Element): void => void scroller.dispatchEvent(new Event(READER_SCROLL))
