#pragma once

#include <vector>

class btBroadphaseInterface;
class btCollisionConfiguration;
class btCollisionShape;
class btConstraintSolver;
class btDispatcher;
class btDynamicsWorld;
class btMotionState;
class btRigidBody;
class btTypedConstraint;

// What a model holds of Bullet, and how that is taken apart. Only QzModelPhysics.cpp sees Bullet's headers.
namespace qz {

// It owns these, and all bodies and constraints in the world, with their motion states.
struct PhysicsWorldRecord {
    btCollisionConfiguration* configuration = nullptr;
    btDispatcher* dispatcher = nullptr;
    btBroadphaseInterface* broadphase = nullptr;
    btConstraintSolver* solver = nullptr;
    btDynamicsWorld* world = nullptr;
    btCollisionShape* groundShape = nullptr;
};

// TerminateModelPhysics leaves an entry that is `kept` alone.
struct ModelPhysics {
    struct Body {
        bool kept = false;
        btCollisionShape* shape = nullptr;  // its own; the other two are the world's
        btRigidBody* body = nullptr;
        btMotionState* motionState = nullptr;
    };
    struct Joint {
        bool kept = false;
        btTypedConstraint* constraint = nullptr;  // the world's
    };
    std::vector<Body> bodies;
    std::vector<Joint> joints;
    PhysicsWorldRecord world;
};

int TerminateModelPhysics(ModelPhysics& physics);     // 0
int DestroyPhysicsWorld(PhysicsWorldRecord& record);  // 0, or -1 when it holds no world

}  // namespace qz
