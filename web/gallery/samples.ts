import type { Sample, Samples } from "./sample";

// Every file `samples.tsx`; a sample's name is its folder's and its own: "areas/settings: search".
const files = import.meta.glob<Samples>("../src/**/samples.tsx", { eager: true, import: "default" });

export const samples = new Map<string, Sample>(
    Object.entries(files).flatMap(([path, some]) => {
        const folder = path.slice("../src/".length, -"/samples.tsx".length);
        return Object.entries(some).map(([name, sample]) => [`${folder}: ${name}`, sample] as const);
    }),
);
export const names = [...samples.keys()];
export const namesAtEveryScale = names.filter((name) => samples.get(name)!.everyScale);
