#pragma once

// The number of a data field, for headers that only hold one. Fields.h names them all, and whatever includes
// that is compiled again when a field is added.
enum TEnumCampo : int;

inline constexpr auto kNoField = TEnumCampo(-1);  // CAMPO_None
