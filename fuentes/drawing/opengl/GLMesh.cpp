/*
 * Keeps a mesh's vertices and corner numbers in two buffer objects and draws them with one indexed
 * call. The first send in a context makes both buffers and later ones refill them; auto_idgl tells
 * contexts apart, so names from another one count as not loaded. A destroyed mesh only queues its
 * names, under a lock, and they are deleted when some mesh next makes buffers.
 */
#include "drawing/opengl/GLMesh.h"

#define GL_GLEXT_PROTOTYPES
#include <GL/gl.h>

#include <mutex>
#include <vector>

#include "drawing/opengl/TTexturasCondenadas.h"

namespace {

// Buffers whose meshes are gone.
struct Condemned {
    std::mutex lock;
    std::vector<std::pair<int, unsigned>> buffers;  // with the context that they belong to
};

Condemned& CondemnedBuffers() {
    static Condemned& condemned = *new Condemned;  // meshes may outlive main
    return condemned;
}

void DeleteCondemned() {
    Condemned& condemned = CondemnedBuffers();
    const std::lock_guard lock(condemned.lock);
    // Names from another generation are dropped without a call, because the same number may by now
    // belong to a live buffer of the current context.
    for (const auto& [generation, name] : condemned.buffers)
        if (generation == auto_idgl) glDeleteBuffers(1, &name);
    condemned.buffers.clear();
}

}  // namespace

GLMesh::~GLMesh() {
    if (!Loaded()) return;
    Condemned& condemned = CondemnedBuffers();
    const std::lock_guard lock(condemned.lock);
    for (unsigned name : buffers_) condemned.buffers.emplace_back(generation_, name);
}

bool GLMesh::Loaded() const { return buffers_[0] && generation_ == auto_idgl; }

void GLMesh::MakeBuffers() {
    if (Loaded()) return;
    DeleteCondemned();
    glGenBuffers(2, buffers_);
    generation_ = auto_idgl;
    // New buffers are empty, so sizes from an earlier context must go: DrawOverAll then draws
    // nothing until both vertices and triangles are sent again.
    vertexBytes_ = cornerCount_ = 0;
}

void GLMesh::SetVertices(std::span<const Vertex> vertices) {
    MakeBuffers();
    vertexBytes_ = vertices.size_bytes();
    glBindBuffer(GL_ARRAY_BUFFER, buffers_[0]);
    glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(vertexBytes_), vertices.data(), GL_STATIC_DRAW);
    glBindBuffer(GL_ARRAY_BUFFER, 0);
}

void GLMesh::SetTriangles(std::span<const uint16_t> corners) {
    MakeBuffers();
    cornerCount_ = corners.size();
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffers_[1]);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(corners.size_bytes()), corners.data(), GL_STATIC_DRAW);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, 0);
}

void GLMesh::DrawOverAll() const {
    if (!Loaded() || !vertexBytes_ || !cornerCount_) return;
    glDepthMask(GL_TRUE);
    glEnable(GL_DEPTH_TEST);
    // GL_ALWAYS lets each fragment pass and still writes its depth; with the depth test disabled,
    // no depth would be written.
    glDepthFunc(GL_ALWAYS);
    glShadeModel(GL_SMOOTH);

    glPushClientAttrib(GL_CLIENT_VERTEX_ARRAY_BIT);
    glBindBuffer(GL_ARRAY_BUFFER, buffers_[0]);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffers_[1]);
    for (GLenum array : {GL_VERTEX_ARRAY, GL_TEXTURE_COORD_ARRAY, GL_COLOR_ARRAY}) glEnableClientState(array);
    glVertexPointer(3, GL_FLOAT, sizeof(Vertex), nullptr);
    glTexCoordPointer(2, GL_FLOAT, sizeof(Vertex), nullptr);
    glColorPointer(4, GL_UNSIGNED_BYTE, sizeof(Vertex),
                   reinterpret_cast<const void*>(offsetof(Vertex, colour)));
    glDrawElements(GL_TRIANGLES, GLsizei(cornerCount_), GL_UNSIGNED_SHORT, nullptr);
    glBindBuffer(GL_ARRAY_BUFFER, 0);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, 0);
    glPopClientAttrib();
    glDepthFunc(GL_LEQUAL);
}
