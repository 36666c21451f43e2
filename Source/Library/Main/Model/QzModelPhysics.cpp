/*
 * Takes a model's physics apart, from the shapes of its bodies to the Bullet world with everything
 * in it. The order follows who points to whom: constraints go before bodies, and the world before
 * its solver, broadphase, dispatcher and configuration.
 */
#include "QzModelPhysics.h"

#include <btBulletDynamicsCommon.h>

namespace qz {

int TerminateModelPhysics(ModelPhysics& physics) {
    for (ModelPhysics::Body& body : physics.bodies) {
        if (body.kept) continue;
        // Only the shape is deleted here, since the body and its motion state are freed with the
        // world.
        delete body.shape;
        body = {};
    }
    for (ModelPhysics::Joint& joint : physics.joints) {
        if (!joint.kept) joint = {};
    }
    DestroyPhysicsWorld(physics.world);
    return 0;
}

int DestroyPhysicsWorld(PhysicsWorldRecord& record) {
    btDynamicsWorld* world = record.world;
    if (!world) return -1;
    // Counting down keeps the remaining indices valid while entries are removed.
    for (int i = world->getNumConstraints() - 1; i >= 0; --i) {
        btTypedConstraint* constraint = world->getConstraint(i);
        world->removeConstraint(constraint);
        delete constraint;
    }
    for (int i = world->getNumCollisionObjects() - 1; i >= 0; --i) {
        btCollisionObject* object = world->getCollisionObjectArray()[i];
        if (btRigidBody* body = btRigidBody::upcast(object)) delete body->getMotionState();
        world->removeCollisionObject(object);
        delete object;
    }
    delete record.groundShape;
    delete record.world;
    delete record.solver;
    delete record.broadphase;
    delete record.dispatcher;
    delete record.configuration;
    record = {};
    return 0;
}

}  // namespace qz
