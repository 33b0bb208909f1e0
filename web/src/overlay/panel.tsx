import type { ComponentChildren } from "preact";
import { useSource } from "../shared/source";
import { panelVisuals, visuals } from "../shared/visuals";

/** A panel of the overlay: only if the player wants it, and as large as he does. */
export const Panel = (props: { id: string; class: string; list?: boolean; role?: "status"; children: ComponentChildren }) => {
    const { value, failure } = useSource(visuals, (all) => panelVisuals(all, props.id));
    const { visible, scale } = value ?? { visible: failure !== undefined, scale: 1 };
    if (!visible) return null;
    const Tag = props.list ? "ul" : "p";
    return (
        <Tag class={props.class} data-surface={props.id} role={props.role} ref={(panel: HTMLElement | null) => panel?.style.setProperty("--scale", `${scale}`)}>
            {props.children}
        </Tag>
    );
};
