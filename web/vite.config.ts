import { readdirSync } from "node:fs";
import { defineConfig } from "vite";

// Every page beside this file is an entry of its own.
const pages = readdirSync(new URL(".", import.meta.url)).filter((name) => name.endsWith(".html"));

export default defineConfig({
    build: {
        rollupOptions: {
            input: pages,
            // The launcher's script keeps its name.
            output: { entryFileNames: (entry) => (entry.name === "launcher" ? "launcher.js" : "assets/[name]-[hash].js") },
        },
        target: "safari16",
        // The security policy refuses scripts inside a page and data addresses for most things.
        modulePreload: { polyfill: false },
        assetsInlineLimit: 0,
        reportCompressedSize: false,
    },
});
