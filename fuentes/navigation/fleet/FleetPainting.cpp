// The fleet on the map, and the box that tells the state of its ports.
#include "canvas/IDCcoord.h"
#include "navigation/mobile/MobileParts.h"
#include "online/friends/TFriend.h"

namespace {

// Draws a box of three rows for the state of the ports, draws the mobiles on the map, and finds
// the mobile under a pixel. The first two rows show the receivers or friends, coloured by the
// state that the ports last reported, and the third is painted by a separate call for sending.
// Painting and searching walk the same list of mobiles.
constexpr int kRows = 3, kRowOfSending = 2;
constexpr int kMostLetters = 4, kFontSize = 11;
constexpr int kWithoutBackground = 4, kAtBottom = 8;

// Multiplies before dividing, so neighbouring rows share their border and the last ends at the
// bottom. In whole pixels a height of 20 gives 0 to 6, 6 to 13 and 13 to 20.
TRectIG RowOf(const TRectIG& box, int row) {
    return {box.left, box.top + box.Alto() * row / kRows, box.right,
            box.top + box.Alto() * (row + 1) / kRows};
}

void PaintRow(IDC& dc, const TRectIG& box, int row, TColorIG colour, const DString& text) {
    TRectIG r = RowOf(box, row);
    dc.SetPen(colour);
    dc.SetBrush(colour);
    dc.Rectangle(r);
    dc.SetFont("Arial", kFontSize);
    dc.SetBkMode(kWithoutBackground);
    dc.SetTextColor(TColoresIG::Black);
    // Only the text is moved in by a pixel; the rectangle has already been filled to its full
    // size.
    r.left++, r.bottom--;
    dc.DrawTextA(text, r, kAtBottom);
}

}  // namespace

void Pinta_Icono_Estado_MovingMap(IDC& dc, const TRectIG& r, const TDatosGPSActual& state, int row) {
    DString source = state.Protocolo;
    if (state.Diferencial) source.A_Minusculas();
    // The count of satellites is added after the cut, so it can't be lost. "NMEA" with vario and
    // differential becomes "VDnmea", then "VDnm", and "VDnm8" with eight satellites. A negative
    // count is left out.
    DString text = (DString(state.Hay_Vario ? "V" : "") << (state.Diferencial ? "D" : "") << source)
                       .SubString(0, kMostLetters);
    if (state.Estado == TDatosGPSActual::kDataReceived && state.NumSatelites >= 0) text << state.NumSatelites;
    // The port's state is tested before the validity of the fix, so a silent port is red whatever
    // its last fix was.
    const TColorIG colour = state.Estado == TDatosGPSActual::kNotKnownYet ? TColoresIG::White
                            : state.Estado == TDatosGPSActual::kNoData    ? TColoresIG::LtRed
                            : state.Valido                                ? TColoresIG::LtGreen
                                                                          : TColoresIG::Yellow;
    PaintRow(dc, r, row, colour, text);
}

// The error only turns the row red; its words aren't shown.
void Pinta_Icono_Estado_EnviosMovingMap(IDC& dc, const TRectIG& r, const char* text, const DString& error) {
    PaintRow(dc, r, kRowOfSending, error.strlen() ? TColoresIG::LtRed : TColoresIG::LtCyan, text);
}

void TControlFlota::Pinta_Icono_Estado(IDC& dc, const TRectIG& r) {
    if (!EsActivo()) return;
    if (simulator_) return PaintRow(dc, r, 0, TColoresIG::LtBlue, "");
    // Here PORT_All stands for no other port. The second receiver goes before the friends, as
    // there is one row for both.
    const int other = Port(PORT_SecondGps) ? PORT_SecondGps : Port(PORT_Friends) ? PORT_Friends : PORT_All;
    // Also painted when no port is open, as with a simulated receiver, so that an active fleet
    // doesn't leave the box empty.
    if (Port(PORT_Gps) || other == PORT_All) Pinta_Icono_Estado_MovingMap(dc, r, GpsRecord(), 0);
    if (other != PORT_All) Pinta_Icono_Estado_MovingMap(dc, r, states_[other], 1);
}

// The selected one lies on top.
void TControlFlota::Pinta(IDCcoord& dc) {
    // A lone mobile accompanied by the player doesn't count as several.
    const bool several = Numero() > 2 || (Numero() == 2 && mobiles_[1].Tipo_Movil != MOBILE_Player);
    Mobile* const selected = MovilSeleccionado();
    for (Mobile& mobile : mobiles_)
        if (&mobile != selected) mobile.Pinta(dc, false, several);
    if (selected) selected->Pinta(dc, true, several);
}

// Of several mobiles within the tolerance the last in the list is found, not the nearest. The
// answer is its number, or -1.
int TControlFlota::Localiza_Movil(IDCcoord& dc, int tolerance, const TPointIG& pixel) {
    int found = -1;
    for (Mobile& mobile : mobiles_)
        if (TPointIG there;
            mobile.IsVisible() && dc.cvar(mobile.Ultimo(), there) && DistanciaTx(there, pixel) < tolerance)
            found = mobile.number;
    return found;
}

TElementoGPS* TControlFlota::Localiza_Movil_e(IDCcoord& dc, int tolerance, const TPointIG& pixel) {
    TElementoGPS* const mobile = ElemN(Localiza_Movil(dc, tolerance, pixel));
    const auto* ofFriend = dynamic_cast<TDatosMovilMovingMapFriend*>(mobile);
    // A friend is handed out as the person, and as the mobile only while no person is known for
    // it.
    return ofFriend && ofFriend->person ? static_cast<TElementoGPS*>(ofFriend->person.get()) : mobile;
}
