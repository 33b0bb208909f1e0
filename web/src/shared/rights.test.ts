import { existsSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";

interface Authority {
    permissions: Record<string, string[]>;
    capabilities: { windows: string[]; permissions: string[] }[];
}
const { permissions, capabilities }: Authority = JSON.parse(readFileSync("../resources/commands/authority.json", "utf8"));

const pages: Record<string, string> = {
    main: "index",
    "overlay-main": "overlay",
    "overlay-lane": "lane-overlay",
    "overlay-build": "build-overlay",
    "companion-pet": "companion",
    "companion-input": "companion",
    "companion-blocking": "companion",
};

const fileOf = (path: string) => ["", ".ts", ".tsx", "/index.ts", "/index.tsx"].map((end) => path + end).find((file) => /\.tsx?$/.test(file) && existsSync(file));

/** All that a page consists of, also what it loads later. */
const sourceOf = (page: string) => {
    const [, first] = /src="\/?(src\/[^"]+)"/.exec(readFileSync(`${page}.html`, "utf8"))!;
    const found = new Map<string, string>();
    const follow = (file: string) => {
        if (found.has(file)) return;
        const source = readFileSync(file, "utf8");
        found.set(file, source);
        for (const [, path] of source.matchAll(/(?:from|import\(?)\s*"(\.[^"]+)"/g)) {
            const next = fileOf(join(dirname(file), path!));
            if (next) follow(next);
        }
    };
    follow(first!);
    if (page === "index") follow("src/areas/account/sign_in.ts"); // areas are found by their folders
    return [...found.values()].join("\n");
};

// The other rights are the program's oldest contract with its windows, and wider than today's pages need.
test.each(["assets_resolve_game_icon", "auth_sign_in", "companion_open_settings", "overlay_close_for_draft", "overlay_fit_pregame_text"])(
    "%s is for those windows alone whose pages ask for it",
    (command) => {
        const granted = capabilities.filter((each) => each.permissions.some((name) => permissions[name]!.includes(command))).flatMap(({ windows }) => windows);
        expect(granted.length).toBeGreaterThan(0);
        for (const window of new Set(granted)) expect(sourceOf(pages[window]!), window).toContain(`"${command}"`);
    },
);
