// A build leaves in here only what visitors see first: scripts/firstTexts.ts.
export { default } from '../json/de.json'
