import { useState } from "preact/hooks";
import type { Failure } from "../call";
import { type Source, useSource } from "../source";

/**
 * A record of settings that the program keeps. `save` shows at once what the player wants and puts it back if it can't
 * be saved; `failure` is then the reason, and `failedAt` gives it for the member that `save` was told, or for any.
 */
export const useSetting = <T,>(of: Source<T>) => {
    const { value } = useSource(of);
    const [refused, setRefused] = useState<{ failed: string; failure: Failure }>();
    const save = (wanted: T, saving: () => Promise<T>, member = "") =>
        of.save(wanted, saving).then(
            () => setRefused(undefined),
            (failure) => setRefused({ failed: member, failure }),
        );
    const failedAt = (member = refused?.failed) => (member === refused?.failed ? refused?.failure : undefined);
    return { value, failure: refused?.failure, failedAt, save };
};
