// What a bitmap knows of the photo that it came from.
#include <cstdlib>

#include "drawing/DrawingHooks.h"
#include "drawing/bitmaps/TDibIG.h"

namespace {
// A new block, or null where nobody reads them.
TJpegExifBase* New_Exif() { return DrawingHooks.NewExif ? DrawingHooks.NewExif().release() : nullptr; }
}  // namespace

// Giving the block already held changes only who owns it: without the comparison DeleteExif would
// run on the very block that is about to be stored.
void TDibIG::UseThisExif(TJpegExifBase* block, bool owned) {
    if (block != exif) DeleteExif();
    exif = block;
    owns_exif = owned;
}

int TDibIG::GetOrientation() const { return exif ? exif->GetOrientation() : -1; }

void TDibIG::SetOrientation(int code) {
    // A code of zero or less makes no new block; a block that is already there takes any code, cut
    // to a char.
    if (!exif && code > 0) exif = New_Exif();
    if (exif) exif->SetOrientation(char(code));
}

TRectIG TDibIG::RectRot() const {
    // Exif codes 6 and 8 are quarter turns, so a 4000 x 3000 photo gives a rectangle of 3000 x
    // 4000. The height may be negative, hence abs.
    int width = Width(), height = std::abs(Height()), code = GetOrientation();
    return code == 6 || code == 8 ? TRectIG(0, 0, height, width) : TRectIG(0, 0, width, height);
}

bool TDibIG::LeeOrientacion_Exif(const TStringNomFitx& name) {
    if (exif) return true;
    exif = New_Exif();
    DString error;
    // A block that can't open the file is dropped, so a later call tries again instead of
    // returning true at the top.
    if (exif && !exif->Abre(name, error)) DeleteExif();
    return exif != nullptr;
}

bool TDibIG::GuardaOrientacion_Exif(const TStringNomFitx& name) {
    DString error;
    return exif && exif->Guarda(name, error);
}

bool TDibIG::LeeMarkPoint_Exif(TPointIG& point) const { return exif && exif->LeeMarkPoint(point); }

bool TDibIG::SetMarkPoint_Exif(const TPointIG& point) {
    return exif && exif->SetMarkPoint(point) && GuardaOrientacion_Exif(nom_fitx);
}

bool TDibIG::RemoveMarkPoint_Exif() {
    return exif && exif->CancelMarkPoint() && GuardaOrientacion_Exif(nom_fitx);
}

bool TDibIG::Get_Date_Exif(TTempsLocal& date) const {
    DString error;
    return exif && exif->GetDate(date, error);
}

bool TDibIG::Set_Date_Exif(const TTempsLocal& date) {
    DString error;
    return exif && exif->SetDate(date, error);
}
