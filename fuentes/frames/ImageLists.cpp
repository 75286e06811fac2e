/*
 * Shrinks a picture to fit the cell of an image list and pastes it in the middle of a transparent
 * one, so that all cells have the list's size.
 */
#include "frames/ImageLists.h"

#include <wx/image.h>

#include "drawing/bitmaps/TDibIG.h"
#include "vcl/controls/Panels.h"

int Anyade_a_ImageList(TImageList& list, const TDibIG& picture) {
    TDibIG copy;  // the image uses its memory
    copy.Asigna(picture);
    wxImage image;
    copy.Exporta_a_WX(image, nullptr);
    if (!image.IsOk()) return -1;
    if (!image.HasAlpha()) image.InitAlpha();

    const wxSize room = list.GetSize(), own = image.GetSize();
    // 1.0 prevents enlarging. A picture of 64x32 in a 16x16 cell gets 0.25 and is shown as 16x8.
    const double scale = std::min({1.0, double(room.x) / own.x, double(room.y) / own.y});
    const wxSize shown(std::max(int(own.x * scale), 1), std::max(int(own.y * scale), 1));
    wxImage cell(room);
    cell.InitAlpha();
    std::fill_n(cell.GetAlpha(), room.x * room.y, wxIMAGE_ALPHA_TRANSPARENT);
    cell.Paste(image.Scale(shown.x, shown.y, wxIMAGE_QUALITY_HIGH), (room.x - shown.x) / 2,
               (room.y - shown.y) / 2);
    return list.Add(wxBitmap(cell));
}
