#include "base/DecimalMark.h"
#include "base/threads/TProcesosLentos.h"
#include "elements/TElementoGPS.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/TFicheroZKV.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/math/Vector2D.h"
#include "geo/positions/TPuntoCoord.h"
#include "geo/projections/TProyeccion.h"

static void ListChildren(TElementoGPS& e, VectorP<TElementoGPS>& hijos) {
    TObtenHijosParams p;
    p.carpetas = false;
    p.puntos = true;
    e.ObtenHijos_Adv(hijos, &p);
}

// Nothing is quoted: what would end a value or line becomes a blank.
static void AddValue(DString& linea, DString& texto) {
    for (const char c : {',', '\r', '\n'}) texto.Sustituye(c, ' ');
    linea << texto;
}

static void AddCoordinates(DString& linea, TPuntoCoord p, const TProyeccion& proyeccion) {
    vector2D v{-1, -1};
    p.Convierte_Datum(-1, DatumExport);
    proyeccion.Coords_a_Proyeccion(p, v, DatumExport);
    linea << v.x << "," << v.y;
}

// Of tracks and waypoints: those that other programs ask for.
static TCampos UsualColumns(const TCampos& available) {
    TCampos usual;
    for (const TEnumCampo field :
         {CAMPO_DateUtc, CAMPO_TimeUtc, CAMPO_PointCoordinates, CAMPO_GpsAltitude, CAMPO_WaypointName,
          CAMPO_WaypointCoordinates, CAMPO_WaypointAltitude, CAMPO_WaypointDescription})
        if (available.Busca(field) >= 0) usual.Anyade(field);
    return usual;
}

bool TElemsIO::ExportCsv(const TStringNomFitx& nom, TElementoGPS& e, bool ask) {
    VectorP<TElementoGPS> hijos(100, 100, false);
    ListChildren(e, hijos);
    if (!hijos.Existe(0)) return false;
    TCampos available;
    hijos[0].Obten_Campos_Props(available);
    available.Cancela_Forma_Arbol();
    for (int i = available.Numero() - 1; i >= 0; i--) {
        TValCampo value;
        if (available[i].subcampos)
            hijos[0].Retorna_Val_Campo_Global1(available[i].campo, value, false, false);
        if (available[i].subcampos && !value.texto.strlen()) available.Elimina(i);  // a mere heading
    }
    TCampos chosen = UsualColumns(available);
    if (ask ? !ChooseFields : !chosen.Numero()) chosen = available;
    if (ask && ChooseFields && !ChooseFields(chosen, available)) return false;
    return Guarda_Elemento_CSV(nom, e, chosen);
}

bool TElemsIO::Guarda_Elemento_CSV(const TStringNomFitx& nom, TElementoGPS& e, const TCampos& campos) {
    const TRelojTierra clock;
    const FiguresForPrograms plain;
    DString error;
    TFicheroZKV f;
    if (!f.Abre(nom, 10, &error)) return TellFailure(error);

    TProyeccion proyeccion = ProyeccionExport;
    if (proyeccion.Es_NULL()) {
        proyeccion.Set_Proyeccion(PROY_LatLon);
        proyeccion.SetUnidadMetros(false);
    }
    VectorP<TElementoGPS> hijos(100, 100, false);
    ListChildren(e, hijos);
    DString linea;
    linea.SetPrecision_Floats(7);
    bool ok = true;
    int punto = -1;
    for (TElementoGPS& hijo : hijos) {
        if (!ok) break;
        linea = "";
        if (e.Tipo() == OBJ_Track) {
            if (e.GetSubObjeto(++punto) != &hijo) punto = e.Indice_Subobjeto(&hijo);
            for (int i = 0; i < campos.Numero(); ++i) {
                const TEnumCampo campo = campos[i].campo;
                if (i) linea << ",";
                const TPuntoCoord* p = campo == CAMPO_PointCoordinates ? e.CoordPtr(punto) : nullptr;
                if (p) {
                    AddCoordinates(linea, *p, proyeccion);
                } else {
                    TValCampo valor;
                    TParamsRetValCampo asked;
                    asked.lists = true;
                    e.Retorna_Val_Campo_Punto(campo, punto, valor, asked);
                    AddValue(linea, valor.texto);
                }
            }
        } else {
            for (const TDatosCampo& c : campos) {
                const TPuntoCoord* p =
                    Magnitud_Campo(c.campo) == MAG_Coordinate ? hijo.CoordPtr(-1) : nullptr;
                if (p) {
                    AddCoordinates(linea, *p, proyeccion);
                } else {
                    TValCampo valor;
                    hijo.Retorna_Val_Campo_Global1(c.campo, valor, false, false);
                    AddValue(linea, valor.texto);
                }
                linea << ",";
            }
        }
        linea << "\r\n";
        ok = f.PonTokenBin(linea.c_str(), linea.strlen());
    }
    return (f.CierraEx(ok, &error) && ok) || TellFailure(error);
}
