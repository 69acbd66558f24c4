import styles from './globalStyles.css?inline';

/** The few rules for the whole page. They stand in the body, so that they win over the kit's rules in the head. */
export const GlobalStyles = () => <style>{styles}</style>;
