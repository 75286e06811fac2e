// SRTM elevation tiles: a square of big-endian heights, one degree wide, named after its south-west corner.
#include <optional>

#include "files/TFicheroZKV.h"
#include "plugins/common/Host.h"
#include "plugins/common/Text.h"

namespace {

constexpr int kBytesPerSample = 2;
// One degree in steps of three arc seconds or of one, plus one sample because both edges are
// included: 3600 / 3 + 1 = 1201.
constexpr int kSamplesPerSide[] = {1201, 3601};

struct Corner {
    int longitude, latitude;
};

// "N45E006"
std::optional<Corner> SouthWestCorner(const std::string& name) {
    // The length is tested first, which keeps the indexing below in range. The letters must be
    // capitals, so the caller converts the name beforehand.
    if (name.size() < 7 || (name[0] != 'N' && name[0] != 'S') || (name[3] != 'E' && name[3] != 'W'))
        return {};
    // "S12W077" gives longitude -77 and latitude -12.
    return Corner{text::Integer(name.substr(4, 4)) * (name[3] == 'W' ? -1 : 1),
                  text::Integer(name.substr(1, 2)) * (name[0] == 'S' ? -1 : 1)};
}

// The outer samples lie on the tile's very edges.
std::string Header(Corner corner, int side) {
    // 1201 samples have 1200 gaps, so the step is 1/1200 degree; dividing by the count would
    // shrink the tile.
    const std::string count = std::to_string(side), step = text::Fixed(1.0 / (side - 1), 16);
    // M means big-endian, as the heights are handed over without swapping bytes.
    std::string header = "BYTEORDER     M\r\nLAYOUT        BIL\r\n";
    header += "NROWS         " + count + "\r\nNCOLS         " + count + "\r\n";
    header += "NBANDS        1\r\nNBITS         16\r\nNODATA        -32768\r\n";
    header += "ULXMAP        " + text::Fixed(corner.longitude, 20) + "\r\n";
    // The header wants the upper edge but the name gives the lower one: N45 becomes 46.
    header += "ULYMAP        " + text::Fixed(corner.latitude + 1, 20) + "\r\n";
    return header + "XDIM          " + step + "\r\nYDIM          " + step + "\r\n";
}

}  // namespace

int VarnoPlugIn_VersionPriv() { return 6; }
const char* VarnoPlugIn_VersionStr() {
    return "HGT DEM plugin reader, version 1.00 VarnoGPS TEAM, November-2003";
}
const char* VarnoPlugIn_GetTipoArchivos() { return "3|HGT DEM|HGT"; }

bool VarnoPlugIn_Lee_DEM(const char* path, TDemPlugIn* dem, TStringPlugIn* err, TMonitorProcessPlugIn2*,
                         bool loadData) {
    const TStringNomFitx name = path;
    if (!name.es_extension("hgt")) return Fail(err, "This plugin only reads HGT files");
    const std::optional<Corner> corner = SouthWestCorner(text::Capitals(name.nom_fitx_sinext().View()));
    if (!corner) return Fail(err, "Wrong HGT file name");

    TFicheroZKV file;
    if (!file.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary))
        return Fail(err, std::string("Error opening file: ") + path);
    const long long size = file.FileSize64();
    // The size alone tells the resolution: 2884802 bytes for a side of 1201, 25934402 for 3601.
    // Any other size is refused, even when just the header is wanted.
    const int* side = std::ranges::find(kSamplesPerSide, size, [](int n) { return n * n * kBytesPerSample; });
    if (side == std::end(kSamplesPerSide)) return Fail(err, std::string("Size error in file: ") + path);

    if (loadData) {
        // The buffer belongs to the host, also after a failed read, so it isn't freed here. The
        // cast can't overflow, as the size is one of the two accepted.
        dem->data = dem->new_char_len(int(size));
        if (!dem->data) return Fail(err, "Out of memory reading HGT file");
        if (!file.LeeTokenBin(dem->data, size)) return Fail(err, std::string("Error opening file: ") + path);
    }
    SetText(dem->header, Header(*corner, *side));
    SetText(dem->projection,
            "Projection\t    GEOGRAPHIC\r\nDatum\t         WGS84\r\n"
            "Zunits\t        METERS\r\nUnits\t         METERS\r\n");
    return true;
}
