import { useLayoutEffect, useRef } from "preact/hooks";
import { call } from "../shared/call";

type Panel = "input_panel" | "menu_panel" | "blocking_panel";

export const showPanel = (key: Panel, visible = true) =>
    call("companion_shell_set_panel_visible", { key, visible, reason: visible ? "player_opens" : "player_closes" });

/** Has the window made as high as what it shows. */
export const useFit = (fit: (height: number) => Promise<unknown>) => {
    const fitted = useRef(0);
    useLayoutEffect(() => {
        const { offsetHeight = 0 } = document.querySelector<HTMLElement>(".panel") ?? {};
        if (!offsetHeight || offsetHeight === fitted.current) return;
        fitted.current = offsetHeight;
        void fit(offsetHeight).catch(reportError);
    });
};
