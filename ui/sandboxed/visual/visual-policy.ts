/** A visual reaches nothing outside its own document, here and in the file that people download. */
export const visualPolicy =
  "default-src 'none'; script-src 'unsafe-inline'; style-src 'unsafe-inline'; img-src data: blob:; " +
  "font-src data:; connect-src 'none'; frame-src 'none'; worker-src 'none'; object-src 'none'; " +
  "media-src data: blob:; base-uri 'none'; form-action 'none'";
