/** Runs when it is imported, and exports nothing. */
declare module "@tailwindcss/browser";
