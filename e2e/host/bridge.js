/* global host */
const { invoke, sync, send, on } = host;
host.expose('api', { invoke, sync, send, on });
