document.title = 'Pelmora';
export {};
