/** The one window that the page may open; the page draws its content. */
export const ABOUT_WINDOW_NAME = 'zorvik-about';

export const ABOUT_WINDOW_SIZE = { width: 760, height: 900, minWidth: 360, minHeight: 300 };
