import { useState } from "preact/hooks";
import { type Source, useSource } from "../source";

/**
 * A record of settings that the program keeps. `save` shows at once what the player wants and puts it back if it can't
 * be saved; `failed` is then the member that `save` was told.
 */
export const useSetting = <T,>(of: Source<T>) => {
    const { value } = useSource(of);
    const [failed, setFailed] = useState<string>();
    const save = (wanted: T, saving: () => Promise<T>, member = "") =>
        of.save(wanted, saving).then(
            () => setFailed(undefined),
            () => setFailed(member),
        );
    return { value, failed, save };
};
