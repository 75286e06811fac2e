/*
 * Fills a grid with the fields of some tracks, one row for each field and one column for each
 * track, and can write the same table as a web page. Both go through CellText, so they show the
 * same texts. Set_Datos has to come before Activa and Guarda_WEB, which use its two pointers
 * unchecked; the tracks and fields must outlive that use.
 */
#include "frames/lists/TFrame_Lista_Propiedades.h"

#include "dialogs/FormFields.h"
#include "elements/fields/FieldCatalogue.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "frames/lists/TPaginaWEBTabla.h"
#include "tracks/TVolGPS.h"
#include "vcl/lists/StringGrid.h"

static constexpr int kScrollBar = 20;

void TFrame_Lista_Propiedades::DeclareControls() {
    Find(StringGridProps, "StringGridProps");
    DeclareEventVCL(&TFrame_Lista_Propiedades::FrameResize, "TFrame_Lista_Propiedades::FrameResize");
}

void TFrame_Lista_Propiedades::Set_Datos(VectorP<TVolGPS>& tracks, const TCampos& fields) {
    tracks_ = &tracks;
    fields_ = &fields;
}

// Column 0 names the field; column n shows track n - 1.
DString TFrame_Lista_Propiedades::CellText(int field, int column) const {
    TValCampo value;
    if (column)
        (*tracks_)[column - 1].Retorna_Val_Campo_Global1((*fields_)[field].campo, value, false, true);
    else
        Nombre_Campo((*fields_)[field].campo, value.texto);
    return value.texto;
}

void TFrame_Lista_Propiedades::Activa() {
    constexpr int kNameWidth = 200;
    TStringGrid& grid = *StringGridProps;
    // With several tracks firstRow is 1 and row 0 holds their numbers; with one it is 0 and the
    // fields start at the top. Three tracks and ten fields make 4 columns and 11 rows.
    const int columns = tracks_->Numero() + 1, firstRow = tracks_->Numero() > 1;
    grid.ColCount = columns;
    grid.RowCount = firstRow + fields_->Numero();
    for (int column = 0; column < columns; column++) {
        if (firstRow) grid.Cells[column][0] = column ? DString() << column : DString();
        for (int field = 0; field < fields_->Numero(); field++)
            grid.Cells[column][firstRow + field] = CellText(field, column);
    }
    grid.AutoSizeColumns(false);
    grid.ColWidths[0] = std::max<int>(grid.ColWidths[0], kNameWidth);
    Ajusta_Tamanyo_Tabla();

    constexpr int kTracksInSight = 3;  // at least; the window can't be made narrower
    int width = kScrollBar;
    for (int column = 0; column < std::min(columns, 1 + kTracksInSight); column++)
        width += grid.ColWidths[column];
    constexpr int kSample = 1000;  // the form's units grow with the letters
    // Converts pixels to form units by measuring how wide 1000 units are now. If they take 1500
    // pixels, a width of 600 gives 400, and the 1 makes up for the fraction cut off.
    const int units = width * kSample / TRectwxDlg(kSample, kSample, *this).width + 1;
    grid.DfmData.LeastWidth = std::max(grid.DfmData.Width, units);
}

void TFrame_Lista_Propiedades::Ajusta_Tamanyo_Tabla() {
    constexpr int kLeast = 60;
    // A resize may come before Set_Datos, hence the null check. Only a single track's values are
    // stretched to fill the frame: 500 pixels with 200 for the names leave 280.
    if (!tracks_ || tracks_->Numero() != 1 || StringGridProps->GetNumberCols() != 2) return;
    StringGridProps->ColWidths[1] =
        std::max(GetClientSize().x - StringGridProps->ColWidths[0] - kScrollBar, kLeast);
}

bool TFrame_Lista_Propiedades::Guarda_WEB(const TStringNomFitx& file, bool temporary) {
    constexpr int kWeight = 100;
    TPaginaWEBTabla page("Properties", file, temporary);
    // Unlike the grid, the page has its heading row for a single track too. Equal weights give the
    // columns equal widths.
    for (int column = 0; column <= tracks_->Numero(); column++)
        page.Anyade_Header(column ? DString() << column : DString(), kWeight);
    for (int field = 0; field < fields_->Numero(); field++) {
        for (int column = 0; column <= tracks_->Numero(); column++)
            page.Anyade_Item_Tabla(CellText(field, column));
        page.Fin_Linea();
    }
    page.Termina_Fichero();
    DString error;
    return page.Guarda(error) || (forms::ShowError(error), false);
}
