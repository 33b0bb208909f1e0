import "./program";

// The made-up program comes alone: the pages' own modules look for it when they are loaded.
Object.assign(window, { lived: import("./life").then(({ live }) => live()) });
