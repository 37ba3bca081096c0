/** The maker's own addresses. */
export const SITE = 'https://pelmora.example';
export const API = `${SITE}/api`;
export const SUPPORT_EMAIL = 'support@pelmora.example';
