#pragma once
#include <memory>
#include <vector>

#include "elements/TTipoObjetoGPS.h"
#include "elements/fields/TCampos.h"

class TFicheroZKV;
class TItemXML;

// Which fields the property sheet shows for each kind of element, in which order and with which sub-fields.
//
// The program's own set, CamposXML, is read at first use from "properties.vxml" in the data folder; a map may
// carry a set of its own. A definition names built-in fields by number or declares new ones, which are
// registered:
//
//     <VarnoGPSPropertiesDef>
//       <ElementProperties type="2" gpxextPref="groundspeak">
//         <Property id="EXT/groundspeak:cache" name="{L6}" magn="0" sort="1"/>
//       </ElementProperties>
//     </VarnoGPSPropertiesDef>
//
// The first definition that fits is taken: its type is the element's, its sub-type is any or the same, and
// its prefix occurs in the given name (null: ""). Main thread.
class TCamposXML {
public:
    struct TCamposTypeXML {
        int tipo = 0;      // TTipoObjetoGPS
        int subtipo = -1;  // of the file; -1: any
        TCampos campos;
        DString prefijo;                 // of GPX extensions; "": any
        TEnumCampo campo_principal{-1};  // names the element; -1: none
        TEnumCampo campo_icono{-1};      // gives its icon

        void Lee_XML(const TItemXML& item);
        void AddCamposXML(TCampos& fields, const TItemXML& item, TTipoObjetoGPS type);

    private:
        void AddField(TCampos& fields, const TItemXML& item, TTipoObjetoGPS type, const DString& place);
        void AddChildren(TCampos& fields, const TItemXML& item, TTipoObjetoGPS type, const DString& place);
    };

    bool cargado = false;  // or tried to
    std::vector<std::unique_ptr<TCamposTypeXML>> tipos;

    void Init();
    void DeleteGlobals();

    TCamposTypeXML* Busca(TTipoObjetoGPS type, int subtype, const char* name);
    // These append to the list, and answer whether there is a definition.
    bool Obten_Campos_Props(TCampos& fields, TTipoObjetoGPS type, int subtype, const char* name);
    bool Obten_SubCampos_Props(TEnumCampo field, TCampos& fields, TTipoObjetoGPS type, int subtype,
                               const char* name);
    bool Obten_Campos_Props_PorOrdenarWpts(TCampos& fields, TTipoObjetoGPS type, int subtype,
                                           const char* name);
    TEnumCampo Get_Campo_Main(TTipoObjetoGPS type, int subtype, const char* name);
    TEnumCampo Get_Campo_Icon(TTipoObjetoGPS type, int subtype, const char* name);

    // A map's own definition: the next "Properties" of its open file, or one already read.
    bool Lee_Props_XML(TFicheroZKV& file, DString& error);
    bool Lee_Props_XML(const TItemXML& item, DString& error);
};

extern TCamposXML CamposXML;
