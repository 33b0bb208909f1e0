import { readFileSync } from "node:fs";
import { expect, test } from "vitest";

// The main window keeps the styles of every page that was open once, so what one page styles must not be found on
// another: each rule of an area names a class that only this area has.

const read = (files: object) => Object.keys(files).map((path) => [path, readFileSync(new URL(path, import.meta.url), "utf8")] as const);
const styles = read(import.meta.glob(["../areas/**/*.css", "../shared/parts/*.css", "./*.css"]));
const scripts = read(import.meta.glob(["../areas/**/*.tsx", "../shared/parts/*.tsx", "./*.tsx", "!../**/samples.tsx"]));

const areaOf = (path: string) => /\/areas\/(\w+)\//.exec(path)?.[1] ?? "";
const classesIn = (selector: string) => [...selector.matchAll(/\.([a-z][\w-]*)/g)].map(([, name]) => name!);

/** The selectors of the outermost rules; those of nested ones go on from them. */
const selectorsOf = (css: string) => {
    const found: string[] = [];
    let depth = 0;
    for (const [, text, end] of css.replace(/\/\*[^]*?\*\//g, "").matchAll(/([^{};]*)([{};])/g)) {
        const prelude = text!.trim();
        if (end === "{" && !depth && !prelude.startsWith("@")) found.push(...prelude.split(/,(?![^(]*\))/).map((selector) => selector.trim()));
        if (end === "{" && !prelude.startsWith("@media")) depth++;
        if (end === "}" && depth) depth--;
    }
    return found;
};

/** The names that a script gives to its elements. */
const namesIn = (script: string) =>
    [...script.matchAll(/\bclass=("[^"]*"|\{[^\n]*?\}(?=[\s/>]))/g)].flatMap(([, value]) => value!.match(/(?<=["`\s])[a-z][\w-]*(?=["`\s])/g) ?? []);

const areas = new Map<string, Set<string>>();
const note = (area: string, names: string[]) => names.forEach((name) => areas.set(name, (areas.get(name) ?? new Set()).add(area)));
for (const [path, css] of styles) note(areaOf(path), classesIn(css));
for (const [path, script] of scripts) note(areaOf(path), namesIn(script));

test.each(styles.filter(([path]) => areaOf(path)))("%s styles its own area alone", (_, css) => {
    const shared = selectorsOf(css).filter((selector) => !classesIn(selector).some((name) => areas.get(name)!.size === 1));
    expect(shared).toEqual([]);
});
