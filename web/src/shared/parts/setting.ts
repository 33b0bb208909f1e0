import { useState } from "preact/hooks";
import type { Failure } from "../call";
import { type Source, useSource } from "../source";

/**
 * A record of settings that the program keeps. `save` shows at once what the player wants and puts it back if it can't
 * be saved; `failed` is then the member that `save` was told, and `failure` the reason.
 */
export const useSetting = <T,>(of: Source<T>) => {
    const { value } = useSource(of);
    const [refused, setRefused] = useState<{ failed: string; failure: Failure }>();
    const save = (wanted: T, saving: () => Promise<T>, member = "") =>
        of.save(wanted, saving).then(
            () => setRefused(undefined),
            (failure) => setRefused({ failed: member, failure }),
        );
    return { value, failed: refused?.failed, failure: refused?.failure, save };
};
