#pragma once
#include <string>

#include "files/io/ByteReader.h"
#include "routing/network/TDataCeldaNodos.h"

class TMapStats;

// The bytes of one cell of a road network (docs/routing.md): bit-packed series, or in old maps the zipped
// image of its records; then its signposts.

struct NodeCellFormat {
    int version = 0;  // TRedMapa::Version
    bool bitPacked = true;
    int codepage = 0;
    int nodeCount = 0;  // of the whole network

    int Get_sizeof_celda() const;  // of a record of the cell table
};

// A record of the cell table, as it is stored.
#pragma pack(push, 1)
struct TCeldaNodosV9 {
    float west = -1, south = -1, east = -1, north = -1;
    int32_t firstNode = 0, lastNode = 0;
    int32_t blockSize = 0, packedSize = 0;
    int64_t position = 0;
    int32_t linkCount = 0, linkOffset = 0, extraOffset = 0;
    int32_t tmcOffset = 0, fourthOffset = 0;
    uint16_t tmcCount = 0, signpostCount = 0, signpostSize = 0;

    IndexBox Rect() const { return {west, south, east, north}; }
    long long StoredBytes() const;  // with the signposts
};
#pragma pack(pop)

// False: damaged. Every index and neighbour of a cell that was decoded is in range.
bool DecodeCell(const TCeldaNodosV9& head, ByteReader bytes, const NodeCellFormat& format,
                TDataCeldaNodos& cell);
// Fills all of the head but its position. `stats` may be null.
std::string EncodeCell(const TDataCeldaNodos& cell, const NodeCellFormat& format, TCeldaNodosV9& head,
                       TMapStats* stats);

int NodeRecordBytes(const TDataCeldaNodos& cell, int bytesOfFullEntry = sizeof(TVecinoCarrEx));
IndexBox RectAround(std::span<const TPointIG> places, IndexBox least);  // with corners that floats can hold
