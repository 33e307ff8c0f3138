/**
 * Loaded into the desktop app ahead of its own code: tells when the first window lets the person choose
 * where their chats are. It waits for nothing, so that the app starts as it would without.
 */
if (process.argv[1]?.endsWith("main/main.ts")) {
  void import("../src/runtime/window/browser-window.ts").then(({ BrowserWindow }) => {
    const { load } = BrowserWindow.prototype;
    BrowserWindow.prototype.load = function (url) {
      load.call(this, url);
      const expression = "document.body?.innerText.includes('Run on this computer') === true";
      const look = async () => {
        const { result } = await this.page.send("Runtime.evaluate", { expression });
        if (result.value === true) process.send?.("shown");
        else void look();
      };
      void look();
    };
  });
}
