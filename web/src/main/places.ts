import type { Here } from "../shared/router";
import type { PageProps } from "./area";
import { areas } from "./areas";
import type { zh } from "./texts";

type TabName = keyof typeof zh.tabs;

// Every page that the window can have, by place. Pages in one list are tabs beside each other.
const places: { name: keyof typeof zh.places; groups: Partial<Record<string, TabName>>[] }[] = [
    { name: "home", groups: [{ "/": "list" }] },
    {
        name: "matches",
        groups: [
            { "/matches": "list", "/matches/recorded": "recorded", "/matches/moments": "moments" },
            {
                "/matches/:id/review": "review",
                "/matches/:id/scenes": "scenes",
                "/matches/:id/minutes": "minutes",
                "/matches/:id/players": "players",
            },
        ],
    },
    {
        name: "reminders",
        groups: [
            {
                "/reminders": "library",
                "/reminders/lessons": "lessons",
                "/reminders/sharing": "sharing",
                "/reminders/last-match": "lastMatch",
            },
        ],
    },
    { name: "champions", groups: [{ "/champions": "list" }] },
    { name: "growth", groups: [{ "/growth": "list" }] },
    { name: "share", groups: [{ "/share": "list" }] },
    { name: "settings", groups: [{ "/settings": "list", "/settings/:group": "list" }] },
];

const pages = new Map(areas.flatMap((area) => Object.entries(area.pages ?? {})));
const offered = new Map(areas.flatMap((area) => Object.keys(area.pages ?? {}).map((pattern) => [pattern, area.offered])));
const exists = (pattern: string) => pattern === "/" || pages.has(pattern);

/** The places that have a page. Each leads to its first one. */
export const openPlaces = places.flatMap(({ name, groups }) => {
    const address = groups.flatMap((group) => Object.keys(group)).find((pattern) => exists(pattern) && !pattern.includes(":"));
    return address ? [{ name, address, offered: offered.get(address) }] : [];
});

const known = places.flatMap(({ name, groups }) =>
    groups.flatMap((group, depth) => Object.keys(group).map((pattern) => ({ place: name, pattern, group, depth }))),
);

const propsOf = (pattern: string, path: string): PageProps | null => {
    const wanted = pattern.split("/");
    const given = path.split("/");
    if (wanted.length !== given.length) return null;
    const props: PageProps = {};
    for (const [index, part] of wanted.entries())
        if (part.startsWith(":")) props[part.slice(1)] = given[index];
        else if (part !== given[index]) return null;
    return props;
};

const filled = (pattern: string, props: PageProps) => pattern.replace(/:(\w+)/g, (_, name: string) => props[name] ?? "");

/** What an address leads to. One without a page leads to Home. */
export const lookUp = (address: string) => {
    const [path = "/", query] = address.split("?");
    for (const { pattern, ...found } of known) {
        const props = exists(pattern) && propsOf(pattern, path);
        if (props) return { ...found, pattern, props: { ...Object.fromEntries(new URLSearchParams(query)), ...props }, load: pages.get(pattern) };
    }
    return { ...known[0]!, props: {} as PageProps, load: undefined };
};
export type Found = ReturnType<typeof lookUp>;

/** The pages beside and above one. */
export const hereOf = ({ place, group, depth, pattern, props }: Found, t: typeof zh): Here => {
    const above = depth > 0 ? openPlaces.find(({ name }) => name === place) : undefined;
    const tabs = Object.entries(group)
        .filter(([beside]) => exists(beside) && !(place === "settings"))
        .map(([beside, name]) => ({ address: filled(beside, props), name: t.tabs[name!], open: beside === pattern }));
    return {
        tabs,
        title: !above && tabs.length > 1 ? t.places[place] : undefined,
        parent: above && { address: above.address, name: t.places[place] },
    };
};
