import { useLayoutEffect, useState } from "preact/hooks";

/** What takes minutes, by match: the player may look at other pages meanwhile and finds it here when he comes back. */
export const jobs = <T>() => {
    const known = new Map<string, T>();
    const watchers = new Set<() => void>();
    return {
        of: (id: string) => known.get(id),
        tell: (id: string, job?: T) => {
            if (job) known.set(id, job);
            else known.delete(id);
            watchers.forEach((changed) => changed());
        },
        use: (id: string) => {
            const [, draw] = useState(0);
            useLayoutEffect(() => {
                const changed = () => draw((times) => times + 1);
                watchers.add(changed);
                return () => void watchers.delete(changed);
            }, []);
            return known.get(id);
        },
    };
};
