import type { ComponentType } from "preact";
import { useLayoutEffect, useState } from "preact/hooks";

/** A part of Home that a quiet evening doesn't need: its script comes when it is first shown. */
export const later = (load: () => Promise<{ default: ComponentType }>): ComponentType => {
    let loaded: ComponentType | undefined;
    return () => {
        const [, draw] = useState(false);
        useLayoutEffect(() => {
            if (loaded) return;
            load().then((file) => {
                loaded = file.default;
                draw(true);
            }, reportError);
        }, []);
        const Part = loaded;
        return Part ? <Part /> : null;
    };
};
