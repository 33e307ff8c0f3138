import "./kit/styles.css";
import { StrictMode } from "react";
import { createRoot } from "react-dom/client";

const root = document.getElementById("root");
if (root) {
  createRoot(root).render(
    <StrictMode>
      <main className="grid h-dvh place-items-center font-chat text-lg">Velmora</main>
    </StrictMode>,
  );
}
