#pragma once
#include <string_view>

#include "base/TStringNomFitx.h"

// File names that come from outside: from other systems, where letter case doesn't count, and from files,
// devices and servers, which aren't trusted. "\" counts as "/" throughout.

inline constexpr std::string_view kFileScheme = "file:";
bool IsFileAddress(std::string_view text);  // "file:///…", "file://localhost/…" or "file:/…"
// With its "%20" as blanks. Files of another machine keep it: "//server/…".
DString PathOf(const DString& fileAddress);

// The file or folder of that name in any letter case, at every level; the exact name first. Also inside an
// archive, there as written. False leaves `found` alone.
bool FindInAnyCase(const TStringNomFitx& name, TStringNomFitx& found);

// The file beside `file` with the same name and another extension (without the dot), in any letter case.
bool FindSideFile(const TStringNomFitx& file, const char* extension, TStringNomFitx& found);

// The file that `owner` names, perhaps written on another machine ("D:\Maps\x.jpg"): as it stands, relative
// to the owner's folder, or else by its bare name beside the owner. In any letter case.
bool FindNamedFile(const TStringNomFitx& owner, std::string_view named, TStringNomFitx& found);

// `relative` below `folder`; it may hold sub-folders. False when it is empty, absolute, holds ".." or control
// characters, or leads out through a link that exists.
bool JoinInside(const TStringNomFitx& folder, std::string_view relative, TStringNomFitx& joined);

// The same for a picture that a page names: a file of that very name, or else the one at that address, where
// "%20" is a blank.
bool JoinAddressInside(const TStringNomFitx& folder, std::string_view address, TStringNomFitx& joined);

// One file name without folders, made of any text: what follows its last slash, with "_" for characters that
// some system forbids. Never empty, "." or "..", and short enough for any disk.
DString PlainFileName(std::string_view text);
