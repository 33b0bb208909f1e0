/** The pages of all overlay windows; the main one's is that of several windows, which its address tells apart. */
export const overlayPages: Record<string, () => Promise<unknown>> = import.meta.glob([
    "../src/{overlay,economy,lanes,build_plan,postgame,minimap}/main.tsx",
    "../src/mayhem/*_main.tsx",
]);

export const overlayAddresses = Object.keys(overlayPages).flatMap((page) =>
    (page.includes("/overlay/") ? ["", "draftPanel=draft_bp", "draftPanel=draft_summary", "draftTeam=1", "bpPoolQueue=1"] : [""]).map(
        (query) => `?page=${page}&${query}`,
    ),
);
