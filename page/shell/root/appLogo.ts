/** The application's picture, which the window's icon shares. */
export const appLogo = './icon.svg';
