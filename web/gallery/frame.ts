import "./program";

// The sample's page begins with the made-up program alone: the pages' own modules look for it when they are loaded.

const errors: string[] = [];
addEventListener("error", ({ message }) => errors.push(message));
addEventListener("unhandledrejection", ({ reason }) => errors.push(String(reason)));

const drawn = import("./draw").then(async ({ draw, sample }) => {
    await draw();
    const expected = errors.findIndex((message) => sample.error && message.includes(sample.error));
    if (expected >= 0) errors.splice(expected, 1);
});

Object.assign(window, { sample: { drawn, errors } });
