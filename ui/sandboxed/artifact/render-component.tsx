import * as icons from "lucide-react";
import * as React from "react";
import * as jsxRuntime from "react/jsx-runtime";
import { createRoot } from "react-dom/client";
import * as charts from "recharts";
import { transform } from "sucrase";

/** All that a component may import. */
const modules: Readonly<Record<string, unknown>> = {
  react: React,
  "react/jsx-runtime": jsxRuntime,
  "lucide-react": icons,
  recharts: charts,
};

/** Runs the source of a component and mounts what it exports. Returns the function that unmounts it. */
export function renderComponent(
  source: string,
  container: HTMLElement,
  onError: (error: unknown) => void,
): () => void {
  const Component = componentOf(source);
  const root = createRoot(container, { onUncaughtError: onError, onCaughtError: onError });
  root.render(<Component />);
  return () => root.unmount();
}

function componentOf(source: string): React.ComponentType {
  const { code } = transform(source, {
    transforms: ["typescript", "jsx", "imports"],
    jsxRuntime: "automatic",
    production: true,
  });
  const exported: { default?: unknown } & Record<string, unknown> = {};
  const load = (name: string) => {
    if (Object.hasOwn(modules, name)) return modules[name];
    throw new Error(
      `Components can’t import “${name}”. There are ${Object.keys(modules).join(", ")}.`,
    );
  };
  // Running what the model wrote is what this page is for; it can reach nothing from here.
  new Function("require", "exports", "React", code)(load, exported, React);
  const component = exported.default ?? Object.values(exported).find(isComponent);
  if (!isComponent(component)) throw new Error("The component has no default export.");
  return component;
}

const isComponent = (value: unknown): value is React.ComponentType =>
  typeof value === "function" ||
  (typeof value === "object" && value !== null && "$$typeof" in value);
