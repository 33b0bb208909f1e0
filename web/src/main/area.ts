import type { ComponentType } from "preact";
import type { Source } from "../shared/source";

/** What an address tells its page: "/matches/:id/review" gives `id`, and "?at=754" gives `at`. */
export type PageProps = Partial<Record<string, string>>;
type Load<P> = () => Promise<{ default: ComponentType<P> }>;

/** Groups of the settings, in their order on the page. */
export const settingsGroups = [
    "program",
    "account",
    "client",
    "coach",
    "reminders",
    "overlays",
    "shortcuts",
    "voice-input",
    "recording",
    "companion",
    "data",
    "testers",
] as const;
export type SettingsGroup = (typeof settingsGroups)[number];

/** What Home follows. */
export type Moment = "quiet" | "lobby" | "draft" | "match" | "end";

export interface HomePart {
    /** When it shows. A part without data draws nothing. */
    in: readonly Moment[];
    column: "main" | "notes";
    /** Lower ones stand higher. */
    order: number;
    /** Seldom has anything to show: the window doesn't turn to Home for it. */
    rare?: boolean;
    part: ComponentType;
}

/** What an area adds to the main window. Its file `area.ts` is in the first script: load pages and rows by `import()`. */
export interface Area {
    /** By address. A place, or a tab of one, appears with its page. */
    pages?: Record<string, Load<PageProps>>;
    /** Whether its place is there at all: some need a service that has what they are for. */
    offered?: Source<boolean>;
    /** Rows of the settings, each group's in a file of its own. */
    settings?: Partial<Record<SettingsGroup, Load<object>>>;
    home?: readonly HomePart[];
}
