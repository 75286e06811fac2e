#pragma once

// The multi-file archive on disk; numbers are little-endian.
//
//   0   the mark; int32 version; int32 0; int64 position of the index
//   32  the entries' bytes, one after another
//   index: int32 count; for each entry its name (uint16 length, UTF-8, a zero byte),
//          int64 position, int64 size, uint32 CRC-32, int64 modification time (seconds
//          since 1970, UTC); then uint32 CRC-32 of the index
namespace MultiFileFormat {
inline constexpr char kMark[16] = "VarnoGPS.MULTI";
inline constexpr int kVersion = 1;
inline constexpr long long kHeader = 32, kMaxIndex = 1 << 26;
}  // namespace MultiFileFormat
