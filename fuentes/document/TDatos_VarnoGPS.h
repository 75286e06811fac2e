#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "base/DString.h"
#include "base/TStringNomFitx.h"
#include "base/TTemps.h"
#include "base/Vectors.h"
#include "elements/TElementoGPS.h"
#include "elements/TElementoGPSMultipleProps.h"
#include "elements/lifetime/TGarbage_TElementoGPS.h"
#include "elements/undo/TUndoEditElementoGPS.h"
#include "geo/positions/TPuntoCoord.h"

class TCallbackVarno;
class TCjtoCharts;
class TCjtoFotos;
class TCjtoPolilineasCoords;
class TConjuntoElemsGPS;
class TControlFlota;
class TDatos_VarnoGPS;
class TIndiceMapas;
class TLoadedElements;
class TRelieves;
class TTrackRutaBase;
class TVecBalizas;
class TVecBalizasPOIs;
class TVecRutas;
class TVecVuelos;
struct TTipoInvalidate;

// One kind of data of the document, brought by the room that knows it.
struct ColeccionDocumento {
    // How the data tree shows it among what is loaded.
    enum EnArbol {
        NO,     // not at all: another node lists it
        HIJOS,  // a node of its own, or its children in its place when the user prefers fewer branches
        SOLA,   // always as a node of its own, while it isn't empty
    };

    std::unique_ptr<TElementoGPS> nodo;  // its root; answers for what lies below it
    std::vector<TTipoObjetoGPS> tipos;   // the elements that `anyade` takes
    // Takes the element over and answers true; else leaves it to the caller.
    std::function<bool(TElementoGPS&, DString& error)> anyade;
    std::function<bool()> vacia;  // nothing in it that the user opened
    std::function<size_t()> memoria;
    std::function<void()> olvida_carpetas;  // its data folders are scanned again when next shown
    // Values of the document that this collection knows.
    std::function<bool(TEnumCampo, TValCampo&, TParamsRetValCampo&)> campo;
    const char* seccion = nullptr;  // the node's name in the translations
    int texto = 0;
    bool mayuscula = false;  // the name gets a capital letter
    EnArbol arbol = HIJOS;
};

// Where a track or route that is played back stands.
struct TAnimador09 {
    TTempsUTC tiempo;
    bool pausado = false;
    bool rebobinando = false;
    bool avanzando = false;
    TTrackRutaBase* track = nullptr;  // not owned
    float divisor_velocidad = 1;
};

// Who gets what happens to live positions, from the threads that read them.
class TEventoGPS {
public:
    virtual ~TEventoGPS() = default;
    virtual void Post_Message(unsigned mensaje, unsigned a, unsigned b) = 0;
    virtual void Post_MessageNew(unsigned mensaje, unsigned a, unsigned b) = 0;
    virtual int GetEvent(unsigned&, unsigned&, unsigned&) { return 0; }
};

// The document: all the data that the user has open. The main window owns the only one.
//
// The data lies in collections, one for each kind, in the order of the data tree; all operations that don't
// ask for a certain kind go through them. Main thread only.
class TDatos_VarnoGPS {
public:
    explicit TDatos_VarnoGPS(TElementoGPS* padre);  // the root of the data tree
    TDatos_VarnoGPS(const TDatos_VarnoGPS&) = delete;
    TDatos_VarnoGPS& operator=(const TDatos_VarnoGPS&) = delete;
    virtual ~TDatos_VarnoGPS();

    // The window. flags and answers are those of TElemsIO::MessageBoxIO; with bit 30 the answer is 1 and
    // nothing is shown.
    virtual int MessageBoxGPS(const char* texto, const char* titulo, int flags, int arg = 0,
                              TCallbackVarno* cb = nullptr);
    // A field left its limits; encima: upwards.
    virtual int AlertPopup(const char* campo, const char* valor, const char* unidad, int encima);
    // Loaded data changed; encaja: the view is to show all of it.
    virtual void Modificado_Objetos(bool encaja, TElementoGPS* e) = 0;
    virtual void InvalidateAll(const TTipoInvalidate* tipo) = 0;
    virtual void Invalidate(const TTipoInvalidate* tipo) = 0;
    virtual double GetEscalaPorcent() { return 1; }
    virtual double GetEscalaMPix() { return 1; }
    virtual bool Verifica_Objeto(const TElementoGPS* e);  // it is loaded: ask before using a kept pointer
    virtual bool MensajeVarnoGPSAPI_F_2(const char*, DString&) { return false; }
    // What the editors add to a menu.
    virtual void SetMenuPopupEditMapaVectorial(TVectorComandas&, bool /*submenu*/, TCjtoPolilineasCoords*) {}
    virtual void SetMenuPopupEditRelive(TVectorComandas&, bool /*submenu*/) {}
    virtual void SetMenuPopupEditTrack(TVectorComandas&, bool /*submenu*/) {}

    // An empty element of a kind, the caller's; null for kinds that can't be made this way.
    static TElementoGPS* CreaElementoGPS(TTipoObjetoGPS tipo, TElementoGPS* padre);

    bool Anyade_Objeto(TElementoGPS* e, DString& error);  // true: the document owns it now
    // Gives an element, and its file, another name. Without an extension it keeps its own.
    bool Renombra_Elemento(TElementoGPS* e, const char* nombre);
    bool DatosVacio() const;  // nothing that the user opened
    size_t Memoria_Usada() const;
    void Init_Nombres();       // the nodes' names in the user's language
    void ClearManagerFiles();  // data folders are scanned again when they are next shown
    bool Retorna_Val_Campo_Global2(TEnumCampo campo, TValCampo& val, TParamsRetValCampo& p);

    // The collections, each defined in its own room.
    TCjtoCharts& Mapas();
    TVecVuelos& Tracks();
    TVecBalizas& Balizas();
    TVecBalizasPOIs& POIs();
    TVecRutas& Rutas();
    TRelieves& Relieves();
    TConjuntoElemsGPS& Conjuntos();
    TCjtoFotos& Fotos();
    TControlFlota& Flota();
    TIndiceMapas& IndiceMapas();

    void Anyade_Coleccion(ColeccionDocumento c) { colecciones_.push_back(std::move(c)); }
    const std::vector<ColeccionDocumento>& Colecciones() const { return colecciones_; }
    TElementoGPS* Coleccion(TTipoObjetoGPS nodo) const;  // the node of that kind, or null
    TElementoGPS& Vacio() { return *vacio_; }            // for who needs an element and has none
    TLoadedElements& Cargados() { return *cargados_; }   // stands for the document in the data tree

    // What the view and its commands work on. Not owned; Verifica_Objeto before use.
    TElementoGPS* seleccionado = nullptr;
    TElementoGPS* en_edicion = nullptr;
    TElementoGPS* ancla_camara = nullptr;  // the 3D camera follows it
    TElementoGPS* prestado = nullptr;      // by a window that works on it; counts as loaded, with all below

    TPuntoCoord raton;  // the place under the mouse, empty when there is none
    TAnimador09 animador;
    int categoria_red = -1;  // of the road under the selected mobile, -1: none
    std::unique_ptr<TEventoGPS> evento_gps;
    VectorP<TElementoGPS> provisionales{3, 3};  // stand in the tree while a branch is being listed
    TUndoEditElementoGPS undo;
    TElementoGPSMultipleProps seleccion;        // the view's multiple selection
    TElementoGPSMultipleProps seleccion_props;  // ... as the property sheet edits it
    VectorP<TElementoGPS> borrando{10, 10, false};  // shown in red until they are taken out
    TGarbage_TElementoGPS basura;

private:
    class TElementoGPSvacio;

    std::vector<ColeccionDocumento> colecciones_;
    std::unique_ptr<TElementoGPS> vacio_;
    std::unique_ptr<TLoadedElements> cargados_;
};

// Gives a new document its collections, in the order of the data tree. Each room adds its own there. `padre`
// is the root of the data tree.
void Crea_Colecciones(TDatos_VarnoGPS& datos, TElementoGPS* padre);
