import { useSource } from "../shared/source";
import { BlockedNotice, blockedBy } from "./blocked_notice";
import type { Temper } from "./figure";
import { runtime } from "./runtime";

export const Notice = ({ temper }: { temper: Temper }) => {
    const { value: reason } = useSource(runtime, ({ railGovernor }) => blockedBy(railGovernor?.blockReasons ?? []));
    return reason ? <BlockedNotice reason={reason} temper={temper} /> : null;
};
