/*
 * Writes the children of an element as lines of values parted by commas. ExportCsv settles the
 * columns from the fields of the first child, lets the user change them if asked to, and passes
 * them to Guarda_Elemento_CSV, which writes one line per child. Coordinates go out as two numbers
 * in the export datum and projection, all else as quoted text where needed.
 */
#include "base/DecimalMark.h"
#include "base/threads/TProcesosLentos.h"
#include "elements/TElementoGPS.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/TFicheroZKV.h"
#include "files/markup/HtmlText.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/math/Vector2D.h"
#include "geo/positions/TPuntoCoord.h"
#include "geo/projections/TProyeccion.h"

static void ListChildren(TElementoGPS& e, VectorP<TElementoGPS>& children) {
    TObtenHijosParams p;
    p.carpetas = false;
    p.puntos = true;
    e.ObtenHijos_Adv(children, &p);
}

// In quotes only if something in it would end the value or the line.
static void AddValue(DString& line, const DString& value) {
    // Markup goes first, so that the test for quotes sees the text that is really written.
    DString text = TextOfHtml(value);
    // The quote is itself among the characters sought, so doubled quotes always stand inside outer
    // ones: a"b becomes "a""b".
    const char* const quote = text.strchrs(0, ",\"\r\n") < 0 ? "" : "\"";
    text.Sustituye("\"", "\"\"");
    line << quote << text << quote;
}

// The point comes by value because the conversion changes it in place. One field fills two
// columns, x and then y.
static void AddCoordinates(DString& line, TPuntoCoord p, const TProyeccion& projection) {
    vector2D v{-1, -1};
    p.Convierte_Datum(-1, DatumExport);
    projection.Coords_a_Proyeccion(p, v, DatumExport);
    line << v.x << "," << v.y;
}

// Of tracks and waypoints: those that other programs ask for.
static TCampos UsualColumns(const TCampos& available) {
    // The order is that of the list below, not of the available fields; absent ones are skipped,
    // so the result may be empty.
    TCampos usual;
    for (const TEnumCampo field :
         {CAMPO_DateUtc, CAMPO_TimeUtc, CAMPO_PointCoordinates, CAMPO_GpsAltitude, CAMPO_WaypointName,
          CAMPO_WaypointCoordinates, CAMPO_WaypointAltitude, CAMPO_WaypointDescription})
        if (available.Busca(field) >= 0) usual.Anyade(field);
    return usual;
}

bool TElemsIO::ExportCsv(const TStringNomFitx& name, TElementoGPS& e, bool ask) {
    VectorP<TElementoGPS> children(100, 100, false);
    ListChildren(e, children);
    // Also protects the uses of children[0] below.
    if (!children.Existe(0)) return false;
    bool isMixed = false;
    for (const TElementoGPS& child : children) isMixed |= child.Tipo() != children[0].Tipo();
    if (e.Tipo() == OBJ_ElementSet && isMixed)
        // "%s can't hold waypoints, routes and tracks together..."
        return TellFailure(DString().Dsprintf(PtrIdiomaDef->DudazUZI[20234], name.nom_fitx_ext().c_str()));
    TCampos available;
    children[0].Obten_Campos_Props(available);
    available.Cancela_Forma_Arbol();
    // Backwards, so that removing one does not shift those still to be looked at.
    for (int i = available.Numero() - 1; i >= 0; i--) {
        TValCampo value;
        if (available[i].subcampos)
            children[0].Retorna_Val_Campo_Global1(available[i].campo, value, false, false);
        if (available[i].subcampos && !value.texto.strlen()) available.Elimina(i);  // a mere heading
    }
    if (available.Busca(CAMPO_WaypointCoordinates) >= 0)  // only lists show their dates
        for (const TEnumCampo field : {CAMPO_WaypointDate, CAMPO_WaypointTime})
            if (available.Busca(field) < 0) available.Anyade(field);
    if (const int icon = available.Busca(CAMPO_WaypointIcon); icon >= 0)  // the path of a picture
        available[icon].campo = CAMPO_WaypointSymbolName;
    TCampos chosen = UsualColumns(available);
    // When asked with a dialog, the usual columns are the proposal, even if there are none. When
    // asked without a dialog, all are taken; when not asked, all are taken only if no usual one
    // exists.
    if (ask ? !ChooseFields : !chosen.Numero()) chosen = available;
    if (ask && ChooseFields && !ChooseFields(chosen, available)) return false;
    return Guarda_Elemento_CSV(name, e, chosen);
}

bool TElemsIO::Guarda_Elemento_CSV(const TStringNomFitx& name, TElementoGPS& e, const TCampos& fields) {
    const TRelojTierra clock;
    // Never read again: it has to live until the method ends.
    const FiguresForPrograms plain;
    DString error;
    TFicheroZKV f;
    if (!f.Abre(name, 10, &error)) return TellFailure(error);

    // A copy, so falling back to latitude and longitude leaves the export settings alone.
    TProyeccion projection = ProyeccionExport;
    if (projection.Es_NULL()) {
        projection.Set_Proyeccion(PROY_LatLon);
        projection.SetUnidadMetros(false);
    }
    VectorP<TElementoGPS> children(100, 100, false);
    ListChildren(e, children);
    DString line;
    line.SetPrecision_Floats(7);
    bool ok = true;
    int dot = -1;
    for (TElementoGPS& child : children) {
        if (!ok) break;
        line = "";
        if (e.Tipo() == OBJ_Track) {
            // Counts along with the children and searches only on a mismatch. If subobject 2 is
            // not among the children, the next child meets dot 2, differs, and the search sets 3.
            if (e.GetSubObjeto(++dot) != &child) dot = e.Indice_Subobjeto(&child);
            for (int i = 0; i < fields.Numero(); ++i) {
                const TEnumCampo field = fields[i].campo;
                if (i) line << ",";
                const TPuntoCoord* p = field == CAMPO_PointCoordinates ? e.CoordPtr(dot) : nullptr;
                if (p) {
                    AddCoordinates(line, *p, projection);
                } else {
                    TValCampo value;
                    TParamsRetValCampo asked;
                    asked.lists = true;
                    e.Retorna_Val_Campo_Punto(field, dot, value, asked);
                    AddValue(line, value.texto);
                }
            }
        } else {
            for (const TDatosCampo& c : fields) {
                const TPuntoCoord* p =
                    Magnitud_Campo(c.campo) == MAG_Coordinate ? child.CoordPtr(-1) : nullptr;
                if (p) {
                    AddCoordinates(line, *p, projection);
                } else {
                    TValCampo value;
                    child.Retorna_Val_Campo_Global1(c.campo, value, false, false);
                    AddValue(line, value.texto);
                }
                line << ",";
            }
        }
        line << "\r\n";
        ok = f.PonTokenBin(line.c_str(), line.strlen());
    }
    // Closing stands first so that it happens even after a failed write; success needs both.
    return (f.CierraEx(ok, &error) && ok) || TellFailure(error);
}
