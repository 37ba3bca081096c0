/** An error whose message is for the owner. */
export class Plain extends Error {}
