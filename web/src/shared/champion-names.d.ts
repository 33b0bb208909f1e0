declare module "champion-names" {
    /** By id: the Chinese name that players use, and the English one. */
    const names: Partial<Record<string | number, readonly [zh: string, en: string]>>;
    export default names;
}
