// Where people can write to. These are settings of the build (cmake/pages.cmake); empty where it has none.

export const vendor = {
  supportAddress: import.meta.env["VITE_SUPPORT_ADDRESS"] ?? "",
  privacyAddress: import.meta.env["VITE_PRIVACY_ADDRESS"] ?? "",
} as const;
