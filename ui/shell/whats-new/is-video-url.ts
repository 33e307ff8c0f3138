/**
 * Tells clips from pictures by an extension that ends the address or stands before ? or #, in
 * either case: "a.MP4?x=1" passes, "a.mp4.png" doesn't.
 */
export const isVideoUrl = (address: string) => /\.(mp4|webm)([?#]|$)/i.test(address);
