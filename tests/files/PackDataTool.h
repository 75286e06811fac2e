#pragma once
#include "support/WithFolders.h"

// Runs the packing tool over a data folder that the test writes.
class PackDataTool : public WithFolders {
protected:
    // Runs one packer over `datos` and answers its messages; "" when it is content.
    std::string Pack(const char* packer) {
        const std::string messages = raiz / "mensajes";
        const std::string orden = std::string("'" PACK_DATA "' ") + packer + " '" + datos.string() + "' '" +
                                  (raiz / "out").string() + "' '" + (raiz / "packing/stamp").string() +
                                  "' 2>'" + messages + "'";
        const bool done = system(orden.c_str()) == 0;
        const std::string texto = Lee(messages);
        EXPECT_EQ(done, texto.empty());
        return texto;
    }
};
