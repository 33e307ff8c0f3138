import interFont from "@fontsource-variable/inter/files/inter-latin-wght-normal.woff2?inline";
import appearanceCss from "../../kit/appearance.css?inline";
import { themeCss } from "../../kit/theme-css.ts";
import visualCss from "./visual.css?inline";

/** The policy admits only fonts that are part of the page. */
const fontFace = `@font-face { font-family: "Inter Variable"; font-weight: 100 900; src: url(${interFont}) format("woff2"); }`;

export const visualStyles = [fontFace, themeCss(), appearanceCss, visualCss].join("\n");
