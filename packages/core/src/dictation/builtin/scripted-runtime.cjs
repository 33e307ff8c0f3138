/**
 * For tests: stands in for the speech runtime. Like a real model it hears sound in chunks, and it
 * finds a word in each second of speech, and then tells the language that it was given. Two sounds make it fail: see `WRECKING` and `DEADLY`.
 */
const { readFileSync } = require("node:fs");

const CHUNK = 8_000;
const WRECKING = 32_766 / 32_768;
const DEADLY = 32_765 / 32_768;

module.exports = {
  createOnlineRecognizer: ({ modelConfig }) => {
    const tokens = readFileSync(modelConfig.tokens, "utf8");
    if (tokens === "bad tokens") throw new Error("the tokens are bad");
    return { words: tokens.split(" ") };
  },
  createOnlineStream: () => ({ waiting: [], speech: 0, language: "", isEnded: false }),
  onlineStreamSetOption: (stream, name, value) => {
    stream[name] = value;
  },
  acceptWaveformOnline: (stream, { samples }) => {
    if (samples.some((sample) => Math.fround(WRECKING) === sample)) throw new Error("too loud");
    if (samples.some((sample) => Math.fround(DEADLY) === sample)) process.exit(3);
    stream.waiting.push(...samples);
  },
  inputFinished: (stream) => {
    stream.isEnded = true;
  },
  isOnlineStreamReady: (_recognizer, { waiting, isEnded }) =>
    waiting.length >= CHUNK || (isEnded && waiting.length > 0),
  decodeOnlineStream: (_recognizer, stream) => {
    stream.speech += stream.waiting.splice(0, CHUNK).filter(Boolean).length;
  },
  getOnlineStreamResultAsJson: ({ words }, { speech, language }) => {
    const heard = words.slice(0, Math.floor(speech / 16_000));
    const text = [...heard, heard.length > 0 ? language : ""].join("  ");
    return JSON.stringify({ text: ` <en-US>${text}` });
  },
};
