/** A process that does nothing but tell that it runs, until its parent is gone. */
process.on("message", () => {});
process.send?.("ready");
