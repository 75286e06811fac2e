#include "formats/textimport/TSchemaImportDataGPS.h"

#include "files/markup/TGestorXML.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"

TSchemaImportDataGPS::TSchemaImportDataGPS() : TElementoGPS(OBJ_Esquema_Import, nullptr) {
    projection.Set_Proyeccion(PROY_LatLon);
    projection.SetUnidadMetros(false);
}

bool TSchemaImportDataGPS::GravateComo(const TStringNomFitx& file, DString& error, TMonitorProc* monitor,
                                       const char*) {
    TItemXML root("VarnoGPSSchemaTextFile");
    root.AddInt("version", 1, true);
    root.AddStr("separator1", separators, true);
    root.AddStr("separator2", innerSeparators, true);
    TItemXML& columns = *root.NewItem("fields");
    for (const TDatosCampo& field : fields) columns.AddInt("id", field.campo);
    DString text;
    projection.Guarda_IMP(text);
    root.AddStr("projection", text);
    root.AddStr("datum", Datums->Ver(datum).nombre);
    return TGestorXML().Guarda(file, root, error, monitor);
}

bool TSchemaImportDataGPS::LeeEx(const TStringNomFitx& file, DString& error, TMonitorProc* monitor, bool,
                                 const char*) {
    TItemXML root;
    TProyeccion read;
    if (!TGestorXML().Lee(file, root, error, monitor) || !read.Lee_IMP(root["projection"], error))
        return false;
    const int number = Datums->Obten_Datum_Str(root["datum"]);
    if (number < 0) {
        error = DString(PtrIdiomaDef->DudazUZI[56]) << root["datum"];  // "Unknown datum: "
        return false;
    }
    projection = read;
    datum = number;
    separators = root["separator1"];
    innerSeparators = root["separator2"];
    fields.Vacia();
    if (const TItemXML* columns = root.Busca_Item("fields"))
        for (int i = 0; i < columns->Numero(); i++)
            if ((*columns)[i].Nombre == "id") fields.Anyade(TEnumCampo((*columns)[i].Valor.atoi()));
    return true;
}
