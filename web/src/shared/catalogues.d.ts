// What vite.config.ts takes out of the program's own documents.

declare module "event-forms" {
    /** How an event travels that isn't a list of its value. */
    const forms: Partial<Record<string, "bare" | "empty">>;
    export default forms;
}

declare module "champion-names" {
    /** By id: the Chinese name that players use, and the English one. */
    const names: Partial<Record<string | number, readonly [zh: string, en: string]>>;
    export default names;
}

declare module "champion-nicknames" {
    const nicknames: Record<number, string | undefined>;
    export default nicknames;
}

declare module "death-timer" {
    const timer: {
        secondsByLevel: number[];
        growth: { after: number; until: number; eachHalfMinute: number }[];
        mostGrowth: number;
    };
    export default timer;
}

declare module "champion-keys" {
    const keys: readonly (readonly [key: string, id: number])[];
    export default keys;
}

declare module "item-names" {
    const items: readonly (readonly [id: number, zh: string, en: string])[];
    export default items;
}

declare module "finished-items" {
    /** By id: items that are no part of another one, and boots. */
    const items: Partial<Record<string | number, readonly [zh: string, en: string]>>;
    export default items;
}

declare module "item-categories" {
    const categories: Partial<Record<string, { zh: string; en: string }>>;
    export default categories;
}

declare module "training-goals" {
    interface Texts {
        title: string;
        summary: string;
        validation: string;
        /** What is counted. */
        progressNoun: string;
        tiers: Partial<Record<string, string>>;
    }
    const goals: Partial<Record<string, { role: string; zh: Texts; en: Texts }>>;
    export default goals;
}

declare module "reminder-conditions" {
    interface Bounds {
        unit: string;
        min: number;
        max: number;
        integer: boolean;
        default?: number;
        maxByMetric?: Partial<Record<string, number>>;
    }
    /** By kind: the first values of a new condition, by its form, and what its fields may hold. */
    const kinds: Partial<
        Record<
            string,
            {
                editor: Partial<Record<string, Record<string, unknown>>>;
                numbers?: Partial<Record<string, Bounds>>;
                choices?: Partial<Record<string, readonly string[]>>;
                /** Only where the minimap is seen can it be told. */
                needsMap?: true;
            }
        >
    >;
    export default kinds;
}

declare module "reminder-placeholders" {
    /** What a reminder's text can say in braces. Those with `general` are known to every reminder. */
    const placeholders: Record<
        string,
        { zh: string; en: string; exampleZh: string; exampleEn: string; general?: true; hidden?: true; vision?: string; group?: string }
    >;
    export default placeholders;
}
