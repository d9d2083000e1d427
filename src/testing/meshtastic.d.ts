/** The package names a file for its types that it doesn't have. */
declare module '@meshtastic/protobufs' {
  export * from '@meshtastic/protobufs/dist/mod-D6ytgKaP';
}
