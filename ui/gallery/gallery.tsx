/*
 * Entry point of the gallery page: it loads the kit's styles, finds the root element and renders
 * all sections in a grid under a theme switch. The theme lives in Gallery and reaches the parts
 * through an attribute on the document, not through props. A single Toaster sits at the end of the
 * page, where the toasts fired by the sections appear.
 */
import "../kit/styles.css";
import { StrictMode, useEffect, useState } from "react";
import { createRoot } from "react-dom/client";
import { AppMark } from "../kit/app-mark.tsx";
import { SegmentedControl } from "../kit/segmented-control.tsx";
import { Toaster } from "../kit/toaster.tsx";
import { ButtonsSection } from "./buttons-section.tsx";
import { DialogsSection } from "./dialogs-section.tsx";
import { FieldsSection } from "./fields-section.tsx";
import { LayoutSection } from "./layout-section.tsx";
import { MenusSection } from "./menus-section.tsx";
import { StatesSection } from "./states-section.tsx";
import { ViewersSection } from "./viewers-section.tsx";

/**
 * The one list of themes: the switch takes its items from it and the type below its values.
 */
const themes = [
  { value: "system", label: "System" },
  { value: "light", label: "Light" },
  { value: "dark", label: "Dark" },
] as const;

/**
 * Works out to "system" | "light" | "dark", and grows by itself when an entry is added. It depends
 * on the `as const` above; without that it would be plain string.
 */
type Theme = (typeof themes)[number]["value"];

/** All of the kit on one page, to look at and to work by hand. It is no part of the product's build. */
function Gallery() {
  const [theme, setTheme] = useState<Theme>("system");
  useEffect(() => {
    // Set on the html element so that it also covers what is rendered outside this component, such
    // as dialogs placed at the end of the body. "system" is written like the others, so the
    // attribute is present with each choice.
    document.documentElement.dataset.theme = theme;
  }, [theme]);

  return (
    <main className="mx-auto flex max-w-[1680px] flex-col gap-6 px-4 py-6">
      <header className="flex flex-wrap items-center gap-3">
        <AppMark className="size-7" />
        <h1 className="flex-1 text-lg font-semibold">The kit</h1>
        <SegmentedControl<Theme>
          aria-label="Theme"
          items={themes}
          value={theme}
          onValueChange={setTheme}
          size="sm"
        />
      </header>
      <div className="grid items-start gap-6 md:grid-cols-2 xl:grid-cols-3">
        <ButtonsSection />
        <FieldsSection />
        <MenusSection />
        <DialogsSection />
        <StatesSection />
        <ViewersSection />
        <LayoutSection />
      </div>
      <Toaster />
    </main>
  );
}

const root = document.getElementById("root");
// A page without that element renders nothing and throws no error.
if (root) {
  createRoot(root).render(
    <StrictMode>
      <Gallery />
    </StrictMode>,
  );
}
