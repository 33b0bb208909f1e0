import { readdirSync, readFileSync } from "node:fs";
import { defineConfig, type Plugin } from "vite";

// Every page beside this file is an entry of its own.
const pagesIn = (folder: string) =>
    readdirSync(new URL(folder, import.meta.url)).flatMap((name) => (name.endsWith(".html") ? [folder + name] : []));

const firstScriptLimit = 100 * 1024;

/** Each 100 KB of the main window's first script delay its first picture by 10 ms. */
const firstScriptStaysSmall: Plugin = {
    name: "first-script-stays-small",
    generateBundle(_, bundle) {
        const counted = new Set<string>();
        const sizeOf = (name: string): number => {
            const chunk = bundle[name];
            if (chunk?.type !== "chunk" || counted.has(name)) return 0;
            counted.add(name);
            return Buffer.byteLength(chunk.code) + chunk.imports.reduce((size, next) => size + sizeOf(next), 0);
        };
        const entry = Object.values(bundle).find((chunk) => chunk.type === "chunk" && chunk.isEntry && chunk.name === "index");
        const size = entry ? sizeOf(entry.fileName) : 0;
        if (size > firstScriptLimit)
            this.error(
                `The main window's first script has ${Math.ceil(size / 1024)} KB, more than ${firstScriptLimit / 1024}: ` +
                    "load pages and what they alone need by import().",
            );
    },
};

const resource = (path: string) => JSON.parse(readFileSync(new URL(`../resources/${path}`, import.meta.url), "utf8"));

// What pages need of the program's own documents, which are much longer.
const catalogues: Record<string, () => unknown> = {
    "event-forms": () => resource("web_view/events.json"),
    "champion-names": () => {
        type Entry = { champion: { id: number; name_en: string; alias: string } };
        const names = Object.values<Entry>(resource("catalog/champions.json")).map(({ champion }) => [champion.id, [champion.alias, champion.name_en]]);
        return Object.fromEntries(names);
    },
    "champion-keys": () => {
        type Entry = { champion: { id: number; key: string } };
        return Object.values<Entry>(resource("catalog/champions.json")).map(({ champion }) => [champion.key, champion.id]);
    },
    "champion-nicknames": () => {
        type Called = { common?: string; nicknames?: Record<string, string[]> };
        const called = Object.entries<Called>(resource("sources/champion_names.json").champions);
        return Object.fromEntries(called.map(([id, { common = "", nicknames = {} }]) => [id, [common, ...Object.values(nicknames).flat()].join(" ")]));
    },
    "death-timer": () => resource("game/death_timer.json"),
    "item-names": () => {
        type Item = { name: string; nameEn: string; kind: string };
        const items = Object.entries<Item>(resource("reminders/item_catalogue.json").items);
        return items.map(([id, { name, nameEn }]) => [Number(id), name, nameEn]);
    },
    "finished-items": () => {
        type Item = { name: string; nameEn?: string; kind: string };
        const items = Object.entries<Item>(resource("reminders/item_catalogue.json").items);
        const finished = items.filter(([, { kind }]) => kind === "completed" || kind === "boots");
        return Object.fromEntries(finished.map(([id, { name, nameEn = name }]) => [id, [name, nameEn]]));
    },
    "item-categories": () => resource("reminders/item_categories.json").categories,
    "training-goals": () => {
        type Texts = { title: string; summary: string; validation: string; progressNoun: string };
        type Goal = Texts & { id: string; role: string; en: Texts; tiers: { tier: string; label: string; en: { label: string } }[] };
        const textsOf = ({ title, summary, validation, progressNoun }: Texts, tiers: [string, string][]) => ({
            title, summary, validation, progressNoun, tiers: Object.fromEntries(tiers),
        });
        const goals = resource("training/catalog.json").challenges as Goal[];
        return Object.fromEntries(
            goals.map((goal) => [
                goal.id,
                {
                    role: goal.role,
                    zh: textsOf(goal, goal.tiers.map(({ tier, label }) => [tier, label])),
                    en: textsOf(goal.en, goal.tiers.map(({ tier, en }) => [tier, en.label])),
                },
            ]),
        );
    },
    "reminder-conditions": () => resource("reminders/conditions.json"),
    "reminder-placeholders": () => resource("reminders/speech_placeholders.json").variables,
};

const cataloguesOfTheProgram: Plugin = {
    name: "catalogues",
    resolveId: (id) => (Object.hasOwn(catalogues, id) ? `\0${id}` : undefined),
    load: (id) => (id[0] === "\0" && Object.hasOwn(catalogues, id.slice(1)) ? `export default ${JSON.stringify(catalogues[id.slice(1)]!())}` : undefined),
};

// "vite build --mode gallery" builds the pages that show all others (docs/pages.md).
export default defineConfig(({ mode }) => ({
    plugins: mode === "gallery" ? [cataloguesOfTheProgram] : [cataloguesOfTheProgram, firstScriptStaysSmall],
    build: {
        rollupOptions: {
            input: pagesIn(mode === "gallery" ? "./gallery/" : "./"),
            output: {
                // In the gallery the main window is no entry: joined with a page, it would draw before that is ready.
                experimentalMinChunkSize: mode === "gallery" ? 0 : 20000,
                // Small as they are, they would be joined with the main window's first script.
                manualChunks: (id) => /\/(uqr|editor_texts|talk(?=\.ts)|status(?=_)|scene(?=_)|taken|fill_ins|reminder(?=_(names|library))|review(?=\/(texts|facts|performance)\b))/.exec(id)?.[1],
                onlyExplicitManualChunks: true,
                // The launcher's script keeps its name.
                entryFileNames: (entry) => (entry.name === "launcher" ? "launcher.js" : "assets/[name]-[hash].js"),
            },
        },
        target: "safari16",
        // The security policy refuses scripts inside a page and data addresses for most things.
        modulePreload: { polyfill: false },
        assetsInlineLimit: 0,
        reportCompressedSize: false,
    },
}));
